const { createHash } = require('node:crypto')
const { readFileSync, writeFileSync } = require('node:fs')
const { basename, isAbsolute, join } = require('node:path')
const { getDefaultConfig } = require('expo/metro-config')

const config = getDefaultConfig(__dirname)

// Bundle WebAssembly files: a browser without a QR reader of its own loads one.
config.resolver.assetExts.push('wasm')

// A module runs when something in it is first used, not when it is imported. Only lazily loaded screens run together
// with all their imports: they load while the app is idle, so that they then open at once.
const LATE_SCREENS = /\/src\/[^/]+\/(screens|datasheets|boards|sharing|threat)\/(?!home\/)/
const inlineRequires = { blockList: new Proxy({}, { has: (_, file) => LATE_SCREENS.test(file) }) }
const optionsOf = config.transformer.getTransformOptions
config.transformer.getTransformOptions = async (...args) => {
  const options = await optionsOf(...args)
  return { ...options, transform: { ...options.transform, inlineRequires } }
}

// Replaces Expo's `import()`, which first requires the module as if its script had already loaded. Each time that
// fails, there is an entry in the crash log.
config.transformer.asyncRequireModulePath = join(__dirname, 'tools/workshop/asyncRequire.js')
const babelTransformer = join(__dirname, 'tools/workshop/babelTransformer.js')
config.transformer.babelTransformerPath = babelTransformer

// Dependencies of the router's drawer, which this app doesn't use. Code that looks for them works without them.
const UNUSED = /^react-native-(reanimated|worklets)(\/|$)/
// Without a key, leave out the purchases package. With a key, leave out only its code for browsers.
const PURCHASES = process.env.PURCHASES_KEY ? /purchases-js-hybrid-mappings$/ : /^react-native-purchases$/
// The web build leaves out this package, except for the feature flags that the router reads. It also leaves out
// animated lists, which the app doesn't use.
const SCREENS = 'react-native-screens'
const ANIMATED_LISTS = /^\.\/components\/Animated(FlatList|SectionList)$/
// In browsers, our own versions replace these parts of react-native-web, for libraries as well.
const OWN_ELEMENTS = join(__dirname, 'src/platform/browser')
const REPLACED = ['exports/View', 'exports/Text', 'exports/KeyboardAvoidingView', 'modules/isSelectionValid']
const LIBRARY_PART = new RegExp(`react-native-web/dist/(?:cjs/)?(${REPLACED.join('|')})/index\\.js$`)
// Fail the build if the library has moved one of these parts, since ours would no longer replace it.
for (const part of REPLACED) require.resolve(`react-native-web/dist/${part}/index.js`)
config.resolver.resolveRequest = (context, name, platform) => {
  if (UNUSED.test(name)) throw new Error(`${name} is left out`)
  if (PURCHASES.test(name)) return { type: 'empty' }
  if (platform === 'web' && ANIMATED_LISTS.test(name)) return { type: 'empty' }
  if (platform === 'web' && name === SCREENS)
    return context.resolveRequest(context, `${SCREENS}/lib/module/flags`, platform)
  const found = context.resolveRequest(context, name, platform)
  const part = LIBRARY_PART.exec(found.filePath)?.[1]
  return part && !context.originModulePath.startsWith(OWN_ELEMENTS)
    ? context.resolveRequest(context, join(OWN_ELEMENTS, basename(part)), platform)
    : found
}

// If the build sets MODULES_FILE, write a list of the bundled packages to that file: the build then adds their licences
// to the app.
const { MODULES_FILE } = process.env
if (MODULES_FILE) {
  const packages = new Set()
  config.serializer.processModuleFilter = ({ path }) => {
    const [folder] = /^.*[\\/]node_modules[\\/](@[^\\/]+[\\/])?[^\\/]+/.exec(path) ?? []
    // Skip the bundler's own modules whose paths aren't absolute.
    if (folder && isAbsolute(folder)) packages.add(folder)
    return true
  }
  process.on('exit', () => writeFileSync(MODULES_FILE, JSON.stringify([...packages].sort())))
}

// The compiled code contains the settings and app.json, so compile it again when they change.
const settings = Object.entries(process.env).filter(([name]) => name.startsWith('EXPO_PUBLIC_'))
config.cacheVersion = createHash('sha256')
  .update(JSON.stringify(settings.sort()))
  .update(readFileSync(join(__dirname, 'app.json')))
  .update(readFileSync(babelTransformer))
  .digest('hex')

module.exports = config
