// Makes a keyword's handler out of an ordinary function or lambda: its parameters say how the arguments are passed.
//
//     DCB*              an object that exists; without one the function is not called and the value is 0
//     int32_t           any other value
//     int32_t&          a variable
//     std::string_view  a text or a file name
#pragma once
#include "missions/wac/language/vocabulary.h"
#include "world/objects/dcb/pools.h"
#include <tuple>

inline DCB* wac_ObjectOf(int32_t handle) {
    DCB* object = dcb_FromHandle(static_cast<DcbHandle>(handle));
    return object && object->item ? object : nullptr;
}

template <typename T> T wac_Take(const WacCall& call, size_t i) {
    if constexpr (std::is_pointer_v<T>)
        return wac_ObjectOf(call.value[i]);
    else if constexpr (std::is_reference_v<T>)
        return *call.variable;
    else if constexpr (std::is_same_v<T, std::string_view>)
        return call.text;
    else
        return call.value[i];
}

template <typename T> bool wac_IsThere(const T& argument) {
    if constexpr (std::is_pointer_v<T>) return argument;
    return true;
}

template <int32_t VALUE, typename Function, typename Result, typename... Parameters, size_t... I>
int32_t wac_Invoke(Function function, const WacCall& call, Result (*)(Parameters...), std::index_sequence<I...>) {
    std::tuple<Parameters...> arguments(wac_Take<Parameters>(call, I)...);
    if (!(wac_IsThere(std::get<I>(arguments)) && ...)) return 0;
    if constexpr (!std::is_void_v<Result>) return static_cast<int32_t>(std::apply(function, arguments));
    std::apply(function, arguments);
    return VALUE;
}

template <int32_t VALUE, typename Function, typename Result, typename... Parameters>
int32_t wac_Invoke(Function function, const WacCall& call, Result (*signature)(Parameters...)) {
    return wac_Invoke<VALUE>(function, call, signature, std::index_sequence_for<Parameters...>());
}

// Its result is the keyword's value; Do is for functions without one, and names the value.
template <auto FUNCTION, int32_t VALUE = 0> constexpr WacHandler Call() {
    return [](const WacCall& call) { return wac_Invoke<VALUE>(FUNCTION, call, FUNCTION); };
}
template <int32_t VALUE = 0, typename Lambda> constexpr WacHandler Call(Lambda) {
    return [](const WacCall& call) { return wac_Invoke<VALUE>(Lambda(), call, +Lambda()); };
}
template <int32_t VALUE, auto FUNCTION> constexpr WacHandler Do() { return Call<FUNCTION, VALUE>(); }
template <int32_t VALUE, typename Lambda> constexpr WacHandler Do(Lambda lambda) { return Call<VALUE>(lambda); }
