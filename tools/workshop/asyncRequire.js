// What `import()` becomes in the app. Code that several late parts share comes with the first of them, not with the
// start: the built page names its script, and the parts that need it (`leaveSharedCode` in buildWeb.mjs).
const asyncRequire = require('metro-runtime/src/modules/asyncRequire')

/**
 * A page that a Wi-Fi sends in a script's place, since it wants its terms accepted first, counts as a script that is there:
 * the next call asks at another address. What could not be fetched is asked for at its own, where the browser may have it.
 */
let pages = 0
const addressOf = (path) => (path && pages ? `${path}?${pages}` : path)

/** The modules that came, and the shared script: they need no network any more. */
const here = new Set()

async function requireLate(id, paths, name) {
  if (here.has(id)) return asyncRequire(id)
  const { shared, sharing } = globalThis.document?.documentElement.dataset ?? {}
  const [, script] = /([^/]+)\.js$/.exec(paths?.[id]) ?? []
  const needsShared = shared && (!script || sharing.includes(script))
  const addresses = paths && { [id]: addressOf(paths[id]) }
  try {
    if (needsShared && !here.has(shared)) {
      // Both are fetched at once.
      asyncRequire.prefetch(id, addresses, name)
      await globalThis.__loadBundleAsync(addressOf(shared))
    }
    const module = await asyncRequire(id, addresses, name)
    here.add(id)
    if (needsShared) here.add(shared)
    return module
  } catch (error) {
    if (error.name !== 'AsyncRequireError') pages += 1
    throw error
  }
}

module.exports = Object.assign(requireLate, asyncRequire)
