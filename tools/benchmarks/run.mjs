// `node tools/benchmarks/run.mjs NAME`: runs NAME.ts of this folder in Node and in the phone's engine.
import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { transformSync } from '@babel/core'
import { build } from 'esbuild'

const here = dirname(fileURLToPath(import.meta.url))
const root = join(here, '..', '..')
const name = process.argv[2]
if (!name) throw new Error('Name a benchmark of tools/benchmarks.')

const { outputFiles } = await build({
  entryPoints: [join(here, `${name}.ts`)],
  bundle: true,
  write: false,
  target: 'es2018',
  format: 'iife',
  define: { __DEV__: 'false', 'process.env': '{}' },
  alias: {
    '@/platform/storage': join(root, 'src/platform/testing/storage.ts'),
    '@/platform/webCrypto': join(root, 'src/platform/webCrypto.web.ts'),
  },
  tsconfig: join(root, 'tsconfig.json'),
  logLevel: 'error',
})
// The command line build of the engine is older than the phone's and knows neither classes nor block scopes.
const lowered = transformSync(outputFiles[0].text, {
  babelrc: false,
  configFile: false,
  compact: false,
  plugins: [
    '@babel/plugin-transform-classes',
    '@babel/plugin-transform-block-scoping',
    '@babel/plugin-transform-async-to-generator',
  ],
}).code

const folder = mkdtempSync(join(tmpdir(), 'benchmark-'))
try {
  const script = join(folder, 'benchmark.js')
  // Add what the command line build of the engine lacks: `Intl`, text encoders and newer array methods.
  const missing = `var print = typeof print === 'function' ? print : console.log;
    globalThis.Intl ??= { Collator: function () { this.compare = (a, b) => (a < b ? -1 : a > b ? 1 : 0) } };
    globalThis.TextEncoder ??= function () {
      this.encode = (text) => Uint8Array.from(text, (sign) => sign.charCodeAt(0));
    };
    globalThis.TextDecoder ??= function () {
      this.decode = (bytes) => String.fromCharCode.apply(null, bytes);
    };
    Array.prototype.at ??= function (place) { return this[place < 0 ? this.length + place : place] };`
  writeFileSync(script, `${missing}\n${lowered}`)
  // The phone's engine takes 130 MB, so it is installed only where benchmarks are run.
  const hermes = join(root, 'dist/engine/node_modules/hermes-engine-cli/linux64-bin/hermes')
  if (!existsSync(hermes))
    spawnSync('npm', ['install', '--prefix', join(root, 'dist/engine'), 'hermes-engine-cli@0.12.0'], {
      stdio: 'inherit',
    })
  for (const [engine, command, args] of [
    ['Node', process.execPath, [script]],
    ['Hermes', hermes, ['-O', script]],
  ]) {
    console.log(`\n${engine}`)
    const { status } = spawnSync(command, args, { stdio: 'inherit' })
    if (status !== 0) process.exitCode = 1
  }
} finally {
  rmSync(folder, { recursive: true, force: true })
}
