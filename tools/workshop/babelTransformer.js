// The packager's own transformer, with patches for two library files.
const upstream = require('@expo/metro-config/babel-transformer')

// The index of all components. Unpatched, it runs every component once a package imports one.
const INDEX = /react-native-web\/dist\/index\.js$/
const EXPORTED = /^export \{ default as (\w+) \} from ('.+');$/gm

const whenUsed = (source) =>
  `Object.defineProperty(exports, '__esModule', { value: true });${source.replace(
    EXPORTED,
    "Object.defineProperty(exports, '$1', { enumerable: true, get: () => require($2).default });",
  )}`

// The router's history of pages. Unpatched, it doesn't follow the browser's own Back button, so that Forward later
// opens a page without the pages below it.
const HISTORY = /expo-router\/build\/fork\/createMemoryHistory\.js$/
const followingTheBrowser = (source) =>
  source.replace(/\blistener\(\);/, 'index = history.index; listener();')

function mended({ filename, src }) {
  if (INDEX.test(filename)) return whenUsed(src)
  return HISTORY.test(filename) ? followingTheBrowser(src) : src
}

module.exports = {
  ...upstream,
  transform: (file) => upstream.transform({ ...file, src: mended(file) }),
}
