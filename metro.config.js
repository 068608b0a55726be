const { createHash } = require('node:crypto')
const { readFileSync } = require('node:fs')
const { join } = require('node:path')
const { getDefaultConfig } = require('expo/metro-config')

const config = getDefaultConfig(__dirname)

// What reads QR codes in browsers that can't.
config.resolver.assetExts.push('wasm')

// Settings and the app's configuration are written into the code that the packager remembers. Without them in its
// key, a build would get those of the last one.
const settings = Object.entries(process.env).filter(([name]) => name.startsWith('EXPO_PUBLIC_'))
config.cacheVersion = createHash('sha256')
  .update(JSON.stringify(settings.sort()))
  .update(readFileSync(join(__dirname, 'app.json')))
  .digest('hex')

module.exports = config
