// What `import()` becomes in the app. Code that several late parts share comes with the first of them, not with the
// start: the built page names its scripts, and the parts that need them (`splitSharedCode` in buildWeb.mjs).
const asyncRequire = require('metro-runtime/src/modules/asyncRequire')

/**
 * A page that a Wi-Fi sends in a script's place, since it wants its terms accepted first, counts as a script that is there:
 * the next call asks at another address. What could not be fetched is asked for at its own, where the browser may have it.
 */
let pages = 0
const addressOf = (path) => (path && pages ? `${path}?${pages}` : path)

/** The modules that came, and the shared scripts: they need no network any more. */
const here = new Set()

/** The shared scripts that a module needs. One without a script of its own lies in those that the start names. */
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
      // All are fetched at once.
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
