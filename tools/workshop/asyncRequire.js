// What `import()` becomes in the app. Code that several late parts share comes with the first of them, not with the
// start: the built page names its script (`leaveSharedCode` in buildWeb.mjs).
const asyncRequire = require('metro-runtime/src/modules/asyncRequire')

async function requireLate(id, paths, name) {
  const shared = globalThis.document?.documentElement.dataset.shared
  if (shared) {
    // Both are fetched at once. A failed fetch is tried again by the next call.
    asyncRequire.prefetch(id, paths, name)
    await globalThis.__loadBundleAsync(shared)
  }
  return asyncRequire(id, paths, name)
}

module.exports = Object.assign(requireLate, asyncRequire)
