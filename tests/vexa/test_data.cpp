// The protocol library's containers, threads and variables.
#include "vexa/data/buf.h"
#include "vexa/data/containers.h"
#include "vexa/data/fifo.h"
#include "vexa/data/samplers.h"
#include "vexa/data/vars.h"
#include "vexa/files/file.h"
#include "vexa/system/random.h"
#include "vexa/system/thread.h"
#include <chrono>
#include <gtest/gtest.h>

namespace {

void Sleep(int milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds)); }

TEST(VexaRand, DrawsWithinItsRange) {
    VexaRand random;
    random.Init(9);
    EXPECT_EQ(random.Range(5, 5), 5);
    EXPECT_EQ(random.state, 9u);
    EXPECT_EQ(static_cast<uint32_t>(random.Range(0, 65535)), random.state);
    for (int i = 0; i < 1000; ++i) {
        int value = random.Range(-2, 2);
        EXPECT_TRUE(value >= -2 && value <= 2);
    }
    random.Range(INT32_MIN, INT32_MAX);
    EXPECT_EQ(random.draws, 1002u);
}

TEST(VexaThread, StopWaitsForAFunctionThatHasHardlyBegun) {
    struct State {
        std::atomic<int> ended = 0;
    } state;
    VexaThread thread;
    for (int i = 1; i <= 50; ++i) {
        ASSERT_EQ(thread.Start(
                      [](VexaThread* self, void* to) {
                          while (!self->StopRequested()) std::this_thread::yield();
                          ++static_cast<State*>(to)->ended;
                      },
                      &state),
                  0);
        if (i % 2) thread.Stop();   // otherwise the next start ends it
        EXPECT_GE(state.ended, i - 1 + i % 2);
    }
    thread.Stop();
    EXPECT_EQ(state.ended, 50);
    EXPECT_FALSE(thread.Running());
}

TEST(VexaMutex, IsReentrantAndGivesUpInTime) {
    VexaMutex mutex;
    EXPECT_EQ(mutex.Lock(), 0);
    EXPECT_EQ(mutex.Lock(0), 0);
    mutex.Unlock();
    std::thread([&] { EXPECT_EQ(mutex.Lock(0), -1); }).join();
    mutex.Unlock();
}

TEST(VexaBuf, GrowsAndKeepsItsNul) {
    VexaBuf buf(4096, "a tag of seventeen");
    EXPECT_EQ(buf.Tag(), "a tag of sevent");
    EXPECT_EQ(buf.Write("0123456789", 10), 10);
    EXPECT_EQ(buf.Capacity(), 4096);
    EXPECT_EQ(buf.Data()[10], 0);
    buf.Seek(0, 100);
    buf.Write(uint8_t{7});
    EXPECT_EQ(buf.Length(), 101);
    EXPECT_EQ(buf.Data()[50], 0);
    EXPECT_EQ(buf.SetLength(10), 10);
    EXPECT_EQ(buf.SetLength(50), 10);
    EXPECT_EQ(buf.Text(), "0123456789");
    EXPECT_EQ(buf.Seek(3, 0), -1);
    buf.Seek(0, 8);
    EXPECT_EQ(buf.Replace(2, 4, "xy", 2), 0);
    EXPECT_EQ(buf.Text(), "01xy6789");
    EXPECT_EQ(buf.Position(), 6);
    EXPECT_EQ(buf.ReplaceText(0, "X", "..."), 1);
    EXPECT_EQ(buf.Text(), "01...y6789");
    EXPECT_EQ(buf.SetCapacity(3), 0);
    EXPECT_EQ(buf.Text(), "01.");
    buf.Free();
    EXPECT_EQ(buf.Write(int16_t{-2}), 2);
    buf.WriteString("name");
    buf.Printf("%d men\r\n", 4);
    buf.WriteText("end");
    buf.Seek(0, 0);
    int16_t number;
    std::string text;
    EXPECT_EQ(buf.Read(&number), 2);
    EXPECT_EQ(number, -2);
    EXPECT_EQ(buf.ReadString(&text, 99), 4);
    EXPECT_EQ(text, "name");
    EXPECT_EQ(buf.ReadLine(&text, 99), 5);
    EXPECT_EQ(text, "4 men");
    EXPECT_EQ(buf.ReadLine(&text, 99), 3);
    EXPECT_EQ(buf.ReadLine(&text, 99), -1);
}

TEST(VexaFifo, WrapsAroundAndGrows) {
    VexaFifo fifo;
    fifo.autoGrow = false;
    fifo.SetSize(8);
    char out[8];
    for (int i = 0; i < 20; ++i) {   // over the end again and again
        EXPECT_EQ(fifo.Write("abcde", 5), 0);
        EXPECT_EQ(fifo.Read(out, 5), 0);
        EXPECT_EQ(std::string_view(out, 5), "abcde");
    }
    EXPECT_EQ(fifo.Write("1234567", 7), 0);
    EXPECT_EQ(fifo.Write("8", 1), -1);
    fifo.autoGrow = true;
    EXPECT_EQ(fifo.Write("8", 1), 0);
    EXPECT_EQ(fifo.Size(), 1024);
    EXPECT_EQ(fifo.Unwrite(2), 0);
    EXPECT_EQ(fifo.Read(out, 6, true), 0);
    EXPECT_EQ(std::string_view(out, 6), "123456");
    EXPECT_EQ(fifo.Read(out, 7), -1);
}

TEST(VexaFifo, CarriesRecords) {
    VexaFifo fifo;
    fifo.growStep = 16;
    fifo.maximum = 48;
    const Bytes head{1, 2}, body(20, 9);
    EXPECT_EQ(fifo.WriteRecord(head, body), 0);
    EXPECT_EQ(fifo.WriteRecord(head, body), -1);   // and leaves the ring as it was
    EXPECT_EQ(fifo.Used(), 30);
    EXPECT_EQ(fifo.WriteRecord(head, {}), 0);
    uint8_t small[2], large[20];
    int first, second;
    EXPECT_EQ(fifo.ReadRecord(small, &first, std::span(large).first(5), &second), -1);   // cut off, and gone
    EXPECT_EQ(second, 20);
    EXPECT_TRUE(fifo.PeekRecord(&first, &second));
    EXPECT_EQ(fifo.ReadRecord(small, &first, large, &second), 0);
    EXPECT_EQ(small[1], 2);
    EXPECT_EQ(fifo.ReadRecord(small, &first, large, &second), -1);
}

TEST(VexaRateSample, SumsTheLastSecond) {
    VexaRateSample rate(true);
    int sum = -1;
    EXPECT_EQ(rate.Add(5, &sum), 0);
    EXPECT_EQ(sum, 0);   // not enabled
    rate.enabled = true;
    for (int i = 1; i <= 3; ++i) {
        rate.Add(100, &sum);
        EXPECT_EQ(sum, i * 100);
    }
    VexaDateTime when;
    EXPECT_EQ(rate.Peak(&sum, &when), 0);
    EXPECT_EQ(sum, 300);
    EXPECT_GE(when.year, 2024);
    Sleep(1001);
    EXPECT_EQ(rate.Rate(), 0);

    VexaSampleRing ring(2);
    for (int amount : {9, 10, 21}) ring.Add(amount);
    EXPECT_EQ(ring.CountWithin(60000), 2);
    EXPECT_EQ(ring.AverageWithin(60000), 15);
    EXPECT_EQ(ring.SumWithin(0), 0);
    EXPECT_EQ(ring.Largest(), 21);
}

TEST(VexaMetricManager, CountsByName) {
    VexaMetricManager metrics(64);
    metrics.Add("Beta", -1, -16);
    metrics.Add("alpha", 1, 8);
    metrics.Add("ALPHA", 1, 8);
    metrics.Add("gone", 1, 5);
    metrics.Add("gone", -1, -5);
    metrics.Sort(VexaMetricManager::NAME, false);
    auto entries = metrics.Export();
    ASSERT_EQ(entries.size(), 2u);
    EXPECT_EQ(entries[0].adds, 2u);
    EXPECT_EQ(entries[1].adds, 1u);
    EXPECT_EQ(entries[1].value, -16);
    EXPECT_TRUE(VexaStr::StartsWith(metrics.Report(),
                                    "  VexaMetricManager: 3 entries [a=4, c=1, v=0], bufsize=64 [u=64, f=0]  \r\n"
                                    "    001 : name=\"alpha\", varadds = 2, varcount = 2, varvalue = 16\r\n"));
    EXPECT_EQ(metrics.DumpToFile("metrics.txt", "Counters", false), 0);
}

TEST(VexaContainers, ListsWithALimitAndSortedRows) {
    VexaDynamicArray<int> list{.maximum = 3};
    EXPECT_EQ(list.Insert(-1, 1), 0);
    EXPECT_EQ(list.Insert(9, 3), 1);
    EXPECT_EQ(list.Insert(1, 2), 1);
    EXPECT_EQ(list.Insert(0, 4), -1);
    EXPECT_EQ(list.IndexOf(list.At(2)), 2);
    EXPECT_EQ(list.RemoveAt(-1), 0);
    EXPECT_EQ(list.elements, (std::vector{1, 2}));
    list.Truncate(0);
    EXPECT_EQ(list.RemoveAt(1), -1);
    VexaSortManager<int> sorter;
    for (const char* text : {"b", "C", "A"}) sorter.Add(0, text, text[0]);
    sorter.SortDescending();
    EXPECT_EQ(sorter.rows[0].value, 'C');
    EXPECT_EQ(sorter.rows[2].value, 'A');
}

TEST(VexaVarManager, MarksWhatChanges) {
    VexaVarManager vars(true);
    vars.Set(1, "Name", "Vic");
    vars.MarkAll(0);
    vars.Set(1, "NAME", "Vic");
    vars.AddInt(1, "score", 0);
    EXPECT_EQ(vars.MarkOf(1, "name"), 0);
    EXPECT_EQ(vars.MarkOf(1, "score"), 1);
    EXPECT_EQ(vars.Changed(), 1);
    vars.MarkAll(0);
    vars.AddInt(1, "score", 0);
    vars.MaxInt(1, "score", -5);
    EXPECT_EQ(vars.Changed(), 0);
    vars.MaxInt(1, "least", -5);
    vars.MinInt(1, "score", -7);
    std::string text;
    int number = 0, group = 0;
    EXPECT_EQ(vars.Get(1, "least", &text), 0);
    EXPECT_EQ(text, "-5");
    EXPECT_EQ(vars.FindInt("SCORE", &group, &number), 0);
    EXPECT_EQ(group * 100 + number, 93);
    EXPECT_EQ(vars.Get(2, "score", &text), -1);
    vars.MarkAll(0);
    vars.SetMark(1, "score", 5);   // one mark marks all
    EXPECT_EQ(vars.MarkAt(0) + vars.MarkAt(1) + vars.Changed(), 3);
    EXPECT_EQ(vars.Remove(1, "name"), 0);
    EXPECT_EQ(vars.Remove(1, "name"), -1);
    vars.Set(1, "empty", "");
    vars.RemoveEmpty();
    EXPECT_EQ(vars.Entries().size(), 2u);
    vars.SortByIntValue(true);
    EXPECT_EQ(vars.Entries()[0].name, "least");
    vars.SortByName(true);
    EXPECT_EQ(vars.Entries()[0].name, "score");
}

TEST(VexaVarManager, PacksAndUnpacks) {
    VexaVarManager vars, copy;
    vars.Set(-3, "a", "1");
    vars.Set(2, "bc", "");
    Bytes buffer(vars.PackedSize());
    size_t used = 0;
    EXPECT_EQ(vars.Pack(buffer, &used), 0);
    EXPECT_EQ(used, buffer.size());
    EXPECT_EQ(copy.Unpack(buffer), 0);
    EXPECT_EQ(copy.Entries()[0].group, -3);
    EXPECT_EQ(copy.Entries()[1].name, "bc");
    buffer.pop_back();
    EXPECT_EQ(vars.Pack(buffer, &used), -1);
    copy.Clear();
    EXPECT_EQ(copy.Unpack(buffer), 0);
    EXPECT_EQ(copy.Entries().size(), 1u);
    EXPECT_EQ(copy.Unpack(Bytes{'x', 0, 1, 0, 0}), -1);
    EXPECT_EQ(vars.PackPairs(buffer, &used), 0);
    EXPECT_EQ(used, vars.PairsSize());
    EXPECT_EQ(copy.UnpackPairs(std::span(buffer).first(used), 9), 0);
    EXPECT_EQ(copy.MarkOf(9, "bc"), 1);
}

}   // namespace
