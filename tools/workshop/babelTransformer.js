// The packager's own, but for the index of all components: as it is, it runs each of them once a package asks for one.
const upstream = require('@expo/metro-config/babel-transformer')

const INDEX = /react-native-web\/dist\/index\.js$/
const EXPORTED = /^export \{ default as (\w+) \} from ('.+');$/gm

const whenUsed = (source) =>
  `Object.defineProperty(exports, '__esModule', { value: true });${source.replace(
    EXPORTED,
    "Object.defineProperty(exports, '$1', { enumerable: true, get: () => require($2).default });",
  )}`

module.exports = {
  ...upstream,
  transform: (file) =>
    upstream.transform(INDEX.test(file.filename) ? { ...file, src: whenUsed(file.src) } : file),
}
