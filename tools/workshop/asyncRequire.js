// Replaces `import()` in the app. Code shared by several lazily loaded parts is fetched with the first of them, not at
// the start: the built page lists the shared scripts that each part needs (`splitSharedCode` in buildWeb.mjs).
const asyncRequire = require('metro-runtime/src/modules/asyncRequire')

/**
 * How often a web page came instead of a script, such as a Wi-Fi's login page. The next attempt needs a new address, so
 * this number is added to it. A script that couldn't be fetched at all (`AsyncRequireError`) keeps its address: the
 * browser may have it cached.
 */
let pages = 0
const addressOf = (path) => (path && pages ? `${path}?${pages}` : path)

/** The modules and shared scripts that have loaded: they need no network any more. */
const here = new Set()

/** The shared scripts that a module needs. A module without a `path` is in a shared script itself. */
function sharedBy(path) {
  const needed = JSON.parse(globalThis.document?.documentElement.dataset.shared ?? '{}')
  const [, script = 'start'] = /([^/]+)\.js$/.exec(path) ?? []
  return needed[script] ?? []
}

async function requireLate(id, paths, name) {
  if (here.has(id)) return asyncRequire(id)
  const shared = sharedBy(paths?.[id])
  const missing = shared.filter((script) => !here.has(script))
  const addresses = paths && { [id]: addressOf(paths[id]) }
  try {
    if (missing.length) {
      // Fetches the module in parallel with the shared scripts.
      asyncRequire.prefetch(id, addresses, name)
      await Promise.all(missing.map((script) => globalThis.__loadBundleAsync(addressOf(script))))
    }
    const module = await asyncRequire(id, addresses, name)
    for (const came of [id, ...shared]) here.add(came)
    return module
  } catch (error) {
    if (error.name !== 'AsyncRequireError') pages += 1
    throw error
  }
}

module.exports = Object.assign(requireLate, asyncRequire)
