// `npm test`: types, lint, rules, and the app in a real browser and on a phone's stand-in. Ends with one line that counts
// all of them.
import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { ensureChromium } from './chromium.mjs'
import { installPackages, programOf, root } from './setup.mjs'

installPackages()
const chromium = ensureChromium()
const reports = join(root, 'dist', 'reports')
rmSync(reports, { recursive: true, force: true })
mkdirSync(reports, { recursive: true })

let passed = 0
let failed = 0

function attempt(title, args, env = {}) {
  console.log(`\n— ${title}`)
  const started = Date.now()
  const { status } = spawnSync(process.execPath, args, {
    cwd: root,
    stdio: 'inherit',
    env: { ...process.env, ...env },
  })
  console.log(`  ${status === 0 ? 'done' : 'FAILED'} in ${((Date.now() - started) / 1000).toFixed(1)} s`)
  return status === 0
}

/** A check without tests of its own counts as one. */
function check(title, ...args) {
  if (attempt(title, args)) passed += 1
  else failed += 1
}

function suite(title, name, args, env) {
  const file = join(reports, `${name}.json`)
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${file}`]
  const ok = attempt(title, [programOf('vitest'), 'run', ...args, ...reporters], env)
  const report = existsSync(file)
    ? JSON.parse(readFileSync(file, 'utf8'))
    : { numPassedTests: 0, numFailedTests: 0 }
  passed += report.numPassedTests
  // A file that cannot be loaded, or a runner that dies, has no failed test to its name.
  failed += report.numFailedTests || (ok ? 0 : 1)
}

check('Types', programOf('typescript', 'tsc'), '-p', '.')
check('Lint and import circles', programOf('@biomejs/biome', 'biome'), 'ci', '--max-diagnostics=50', '.')
check('Translations', programOf('tsx'), 'tools/i18n/collect.ts', '--check')
suite('Rules, stores and server', 'units', [])
check('Web app', 'tools/workshop/buildWeb.mjs', '--test')
check('Phone app', 'tools/workshop/android.mjs', '--script')
suite('The app in a browser and on a stand-in phone', 'browser', ['--config', 'vitest.browser.config.mts'], {
  QUORVEL_CHROMIUM: chromium,
})

console.log(`\n${passed} passed, ${failed} failed`)
process.exit(failed === 0 && passed > 0 ? 0 : 1)
