// Finds the browsers for the screen tests: QUORVEL_CHROMIUM if set, else those on PATH. Installs missing ones from the
// system's packages.
import { spawnSync } from 'node:child_process'
import { accessSync, constants, existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { findPostgres } from './postgres.mjs'
import { root } from './setup.mjs'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'chrome']
const SHELLS = ['chromium-headless-shell', 'chrome-headless-shell']

function onPath(name) {
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    const file = join(folder, name)
    try {
      accessSync(file, constants.X_OK)
      return file
    } catch {}
  }
  return undefined
}

const find = (names) => process.env.QUORVEL_CHROMIUM || names.map(onPath).find(Boolean)

export const findChromium = () => find(NAMES)

/** Chromium's headless shell, which saves nearly half the processor time. It can't print or ask for the camera. */
export const findHeadlessChromium = () => find(SHELLS) ?? findChromium()

/** Whether WebKit, the engine of Safari, is installed, along with the virtual screen that it needs. */
export const hasWebKit = () => Boolean(onPath('WebKitWebDriver') && onPath('Xvfb'))

/**
 * Marker file for a finished attempt to install the browsers. It prevents further attempts on systems that have no
 * packages of Chromium's headless shell or WebKit.
 */
const ASKED = join(root, 'node_modules', '.cache', 'asked-for-browsers')

/**
 * Installs missing browsers, and the database for the server's tests, from Debian's or Ubuntu's packages if allowed to.
 */
export function ensureBrowsers() {
  const missing = [NAMES, SHELLS].filter((names) => !find(names)).map(([name]) => [name])
  // The recommended packages, for video and sound, would triple the size.
  if (!hasWebKit()) missing.push(['--no-install-recommends', 'webkit2gtk-driver', 'xvfb'])
  if (!findPostgres()) missing.push(['--no-install-recommends', 'postgresql'])
  const isAsked = existsSync(ASKED) && findChromium()
  if (missing.length && !isAsked && process.getuid?.() === 0 && onPath('apt-get')) {
    console.log('Installing browsers …')
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    spawnSync('apt-get', ['update', '-qq'], { stdio: 'inherit', env })
    for (const names of missing)
      spawnSync('apt-get', ['install', '-y', '-qq', ...names], {
        stdio: ['ignore', 'ignore', 'inherit'],
        env,
      })
    mkdirSync(dirname(ASKED), { recursive: true })
    writeFileSync(ASKED, '')
  }
  if (!hasWebKit())
    console.log('The tests in WebKit are left out: they need WebKitWebDriver (webkit2gtk-driver) and Xvfb.')
  if (findChromium()) return
  console.error('The screen tests need Chromium: install it, or name it in QUORVEL_CHROMIUM.')
  process.exit(1)
}
