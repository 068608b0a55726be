// The packager's own, but for two files of libraries.
const upstream = require('@expo/metro-config/babel-transformer')

// The index of all components: as it is, it runs each of them once a package asks for one.
const INDEX = /react-native-web\/dist\/index\.js$/
const EXPORTED = /^export \{ default as (\w+) \} from ('.+');$/gm

const whenUsed = (source) =>
  `Object.defineProperty(exports, '__esModule', { value: true });${source.replace(
    EXPORTED,
    "Object.defineProperty(exports, '$1', { enumerable: true, get: () => require($2).default });",
  )}`

// The router's memory of the pages: it doesn't notice where the browser's own Back leads, writes that page over the one
// left, and Forward then opens it without those below.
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
