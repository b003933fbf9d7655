#include "menu/web/http/resolver.h"
#include "core/text/names.h"
#include "platform/socket.h"
#include "vexa/text/address.h"
#include <atomic>
#include <map>
#include <memory>
#include <system_error>
#include <thread>

// Nobody can stop a look-up, so its thread is never joined: it shares only this record, which may outlive the menus.
struct ResolverJob {
    std::string host;
    uint32_t address = 0;   // 0: there is no such host
    std::atomic<bool> done = false;
};

static struct {
    std::map<std::string, uint32_t, NameOrder> known;
    std::map<std::string, std::shared_ptr<ResolverJob>, NameOrder> jobs;
} dns;

void web_FreeDnsCache() { dns = {}; }

static void ResolverThread(const std::shared_ptr<ResolverJob>& job) {
    const auto addresses = host_Addresses(job->host);
    if (!addresses.empty()) job->address = addresses[0];
    job->done = true;
}

static bool StartJob(const std::string& host) {
    auto job = std::make_shared<ResolverJob>();
    job->host = host;
    try {
        std::thread(ResolverThread, job).detach();
    } catch (const std::system_error&) {
        return false;
    }
    dns.jobs[host] = std::move(job);
    return true;
}

WebStep web_Resolve(const std::string& host, uint32_t* address) {
    // Written back it must be the same: "300.1.1.1" is none.
    if (VexaNet::ParseDottedQuad(host, address) && VexaNet::AddrToText(*address) == host) return WEB_DONE;
    if (auto known = dns.known.find(host); known != dns.known.end()) {
        *address = known->second;
        return WEB_DONE;
    }
    auto found = dns.jobs.find(host);
    if (found == dns.jobs.end()) return !host.empty() && StartJob(host) ? WEB_WAITING : WEB_FAILED;
    if (!found->second->done) return WEB_WAITING;
    *address = found->second->address;
    dns.jobs.erase(found);
    if (!*address) return WEB_FAILED;
    dns.known[host] = *address;
    return WEB_DONE;
}
