const { createHash } = require('node:crypto')
const { readFileSync, writeFileSync } = require('node:fs')
const { basename, isAbsolute, join } = require('node:path')
const { getDefaultConfig } = require('expo/metro-config')

const config = getDefaultConfig(__dirname)

// What reads QR codes in browsers that can't.
config.resolver.assetExts.push('wasm')

// A module runs when something in it is first used, not when a file that names it is read. Only the screens that come
// late run with all that they name: they are read in a pause, and then their first opening need not wait for it.
const LATE_SCREENS = /\/src\/[^/]+\/(screens|datasheets|boards|sharing|threat)\/(?!home\/)/
const inlineRequires = { blockList: new Proxy({}, { has: (_, file) => LATE_SCREENS.test(file) }) }
const optionsOf = config.transformer.getTransformOptions
config.transformer.getTransformOptions = async (...args) => {
  const options = await optionsOf(...args)
  return { ...options, transform: { ...options.transform, inlineRequires } }
}

// Expo's own first tries whether a late script is there already, and each time that ends as an entry in the crash log.
config.transformer.asyncRequireModulePath = join(__dirname, 'tools/workshop/asyncRequire.js')
const babelTransformer = join(__dirname, 'tools/workshop/babelTransformer.js')
config.transformer.babelTransformerPath = babelTransformer

// The router's drawer brings these along. Nothing here uses them, and who asks does without.
const UNUSED = /^react-native-(reanimated|worklets)(\/|$)/
// Without a key there are no purchases, and with one the part of theirs that is made for browsers stays out.
const PURCHASES = process.env.PURCHASES_KEY ? /purchases-js-hybrid-mappings$/ : /^react-native-purchases$/
// Browsers have no native screens, the router only sets flags of theirs; and nobody animates whole lists.
const SCREENS = 'react-native-screens'
const ANIMATED_LISTS = /^\.\/components\/Animated(FlatList|SectionList)$/
// Views and texts in the browser are elements of our own, also those that libraries draw.
const OWN_ELEMENTS = join(__dirname, 'src/platform/browser')
const REPLACED = ['exports/View', 'exports/Text', 'exports/KeyboardAvoidingView', 'modules/isSelectionValid']
const LIBRARY_PART = new RegExp(`react-native-web/dist/(?:cjs/)?(${REPLACED.join('|')})/index\\.js$`)
// Of a part that has moved the library's own would stay in use: without the file, there is no build.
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

// What goes into the app is told to the build, which puts the licences beside it.
const { MODULES_FILE } = process.env
if (MODULES_FILE) {
  const packages = new Set()
  config.serializer.processModuleFilter = ({ path }) => {
    const [folder] = /^.*[\\/]node_modules[\\/](@[^\\/]+[\\/])?[^\\/]+/.exec(path) ?? []
    // The packager names some modules of its own otherwise.
    if (folder && isAbsolute(folder)) packages.add(folder)
    return true
  }
  process.on('exit', () => writeFileSync(MODULES_FILE, JSON.stringify([...packages].sort())))
}

// Settings and the app's configuration are written into the code that the packager remembers. Without them in its
// key, a build would get those of the last one.
const settings = Object.entries(process.env).filter(([name]) => name.startsWith('EXPO_PUBLIC_'))
config.cacheVersion = createHash('sha256')
  .update(JSON.stringify(settings.sort()))
  .update(readFileSync(join(__dirname, 'app.json')))
  .update(readFileSync(babelTransformer))
  .digest('hex')

module.exports = config
