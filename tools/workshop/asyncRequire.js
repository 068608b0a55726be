// What `import()` becomes in the app. Code that several late parts share comes with the first of them, not with the
// start: the built page names its script, and the parts that need it (`leaveSharedCode` in buildWeb.mjs).
const asyncRequire = require('metro-runtime/src/modules/asyncRequire')

async function requireLate(id, paths, name) {
  const { shared, sharing } = globalThis.document?.documentElement.dataset ?? {}
  const [, script] = /([^/]+)\.js$/.exec(paths?.[id]) ?? []
  if (shared && (!script || sharing.includes(script))) {
    // Both are fetched at once. A failed fetch is tried again by the next call.
    asyncRequire.prefetch(id, paths, name)
    await globalThis.__loadBundleAsync(shared)
  }
  return asyncRequire(id, paths, name)
}

module.exports = Object.assign(requireLate, asyncRequire)
