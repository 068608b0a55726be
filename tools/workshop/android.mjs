// `npm run android` builds and starts the app on a device; with --bundle it only compiles the app's code.
import { installPackages, run } from './setup.mjs'

installPackages()
const env = { ...process.env, EXPO_NO_TELEMETRY: '1' }
if (process.argv.includes('--bundle')) {
  run('npx', ['expo', 'export', '--platform', 'android', '--output-dir', 'dist/android'], {
    env: { ...env, CI: '1' },
  })
} else {
  run('npx', ['expo', 'run:android', ...process.argv.slice(2)], { env })
}
