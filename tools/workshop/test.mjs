// `npm test` checks types, lint, rules, and the app in a real browser and on a simulated phone. Ends with one line that
// counts all results.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { ensureBrowsers } from './chromium.mjs'
import { startPostgres } from './postgres.mjs'
import { installPackages, packageScriptPath, root } from './setup.mjs'

installPackages()
ensureBrowsers()
const reports = join(root, 'dist', 'reports')
rmSync(reports, { recursive: true, force: true })
mkdirSync(reports, { recursive: true })

let passed = 0
let failed = 0

async function attempt(title, args, env = {}) {
  console.log(`\n— ${title}`)
  const started = Date.now()
  const options = { cwd: root, stdio: 'inherit', env: { ...process.env, ...env } }
  const [status] = await once(spawn(process.execPath, args, options), 'exit')
  console.log(
    `  ${title}: ${status === 0 ? 'done' : 'FAILED'} in ${((Date.now() - started) / 1000).toFixed(1)} s`,
  )
  return status === 0
}

/** Runs a check such as the linter, and counts it as a single test. */
async function check(title, ...args) {
  if (await attempt(title, args)) passed += 1
  else failed += 1
}

async function suite(title, name, args, env) {
  const file = join(reports, `${name}.json`)
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${file}`]
  const ok = await attempt(title, [packageScriptPath('vitest'), 'run', ...args, ...reporters], env)
  const report = existsSync(file)
    ? JSON.parse(readFileSync(file, 'utf8'))
    : { numPassedTests: 0, numFailedTests: 0 }
  passed += report.numPassedTests
  // If no test failed but the run did, count one failure: a file may not have loaded.
  failed += report.numFailedTests || (ok ? 0 : 1)
}

await check('Types', packageScriptPath('typescript', 'tsc'), '-p', '.')
await check(
  'Lint and import circles',
  packageScriptPath('@biomejs/biome', 'biome'),
  'ci',
  '--max-diagnostics=50',
  '.',
)
await check('Translations', packageScriptPath('tsx'), 'tools/i18n/collect.ts', '--check')
/** The server's tests that use the database most. */
const ON_POSTGRES = [
  'server/bugReports',
  'server/community',
  'server/mirror',
  'server/postgres',
  'server/server',
]

async function serverOnPostgres() {
  const url = await startPostgres()
  if (url) await suite('The server on PostgreSQL', 'postgres', ON_POSTGRES, { TEST_DATABASE_URL: url })
  else console.log('The tests on PostgreSQL are left out: they need the package postgresql, 15 or newer.')
}

// Run the unit tests and both builds at the same time, since none of these steps keeps all processor cores busy.
await Promise.all([
  suite('Rules, stores and server', 'units', []).then(serverOnPostgres),
  check('Web app', 'tools/workshop/buildWeb.mjs', '--test'),
  check('Phone app', 'tools/workshop/android.mjs', '--script'),
])
// Nobody looks at the screenshots of a full run.
process.env.NO_SHOTS = '1'
await suite('The app in a browser and on a stand-in phone', 'browser', [
  '--config',
  'vitest.browser.config.mts',
])

console.log(`\n${passed} passed, ${failed} failed`)
process.exit(failed === 0 && passed > 0 ? 0 : 1)
