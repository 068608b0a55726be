// `npm run android` builds and starts the app on a device. With --bundle, it only compiles the app's code; with
// --script, it compiles the code for the tests that simulate a phone (tools/phone).
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { installPackages, runProgram } from './setup.mjs'

installPackages()
const env = { ...process.env, EXPO_NO_TELEMETRY: '1' }
const compileInto = (folder, ...options) =>
  runProgram('expo', ['export', '--platform', 'android', '--output-dir', folder, ...options], {
    env: { ...env, CI: '1' },
  })

/** The server that `npm start` runs on this machine. */
const OWN_SERVER = 'http://localhost:4300'

if (process.argv.includes('--script')) {
  env.EXPO_PUBLIC_WEB_SERVICE = OWN_SERVER
  compileInto('dist/phone', '--no-bytecode', '--no-minify')
} else if (process.argv.includes('--bundle')) compileInto('dist/android')
else {
  if (!env.EXPO_PUBLIC_WEB_SERVICE) {
    // Use the server on this machine. `adb reverse` makes it available on the device under the same localhost address.
    env.EXPO_PUBLIC_WEB_SERVICE = OWN_SERVER
    const adb = env.ANDROID_HOME ? join(env.ANDROID_HOME, 'platform-tools', 'adb') : 'adb'
    spawnSync(adb, ['reverse', 'tcp:4300', 'tcp:4300'], { stdio: 'inherit' })
  }
  runProgram('expo', ['run:android', ...process.argv.slice(2)], { env })
}
