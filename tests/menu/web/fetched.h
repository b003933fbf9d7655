// The web client without menus, and what it hands to those who wait.
#pragma once
#include "menu/web/client.h"
#include "support/support.h"
#include <filesystem>
#include <gtest/gtest.h>

using Lines = std::vector<std::string>;

struct WebTest : testing::Test {
    ProblemLog problems;
    Lines answers;   // "ADDRESS DATA", or "ADDRESS failed"

    WebTest() {
        std::filesystem::remove_all("cache");
        web_InitCache();
    }
    ~WebTest() override { web_Shutdown(); }

    WebWaiter Note() {
        return [this](std::string_view address, const std::string* data) {
            answers.push_back(std::string(address) + " " + (data ? *data : "failed"));
        };
    }
    static size_t FilesInCache() {
        const std::filesystem::directory_iterator all("cache");
        return static_cast<size_t>(std::distance(begin(all), end(all)));
    }
};
