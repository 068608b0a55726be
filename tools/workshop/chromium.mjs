// Finds the browser of the screen tests: the setting QUORVEL_CHROMIUM, else one on PATH, else the system's package.
import { spawnSync } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'chrome']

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

export function findChromium() {
  return process.env.QUORVEL_CHROMIUM || NAMES.map(onPath).find(Boolean)
}

/** Installs Debian's or Ubuntu's package where that is allowed. */
export function ensureChromium() {
  const found = findChromium()
  if (found) return found
  if (process.getuid?.() === 0 && onPath('apt-get')) {
    console.log('Installing Chromium …')
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    spawnSync('apt-get', ['update', '-qq'], { stdio: 'inherit', env })
    spawnSync('apt-get', ['install', '-y', '-qq', 'chromium'], {
      stdio: ['ignore', 'ignore', 'inherit'],
      env,
    })
  }
  const installed = findChromium()
  if (!installed) {
    console.error('The screen tests need Chromium: install it, or name it in QUORVEL_CHROMIUM.')
    process.exit(1)
  }
  return installed
}
