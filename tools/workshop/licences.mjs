// Collects the licences of the packages in the app, most of which require that their text comes with it.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

const LICENCE = /^(licen[cs]e|copying|notice|ofl)/i

/** Lists each licence text once, below the packages that it belongs to. */
export function licencesOf(folders) {
  const packages = new Map()
  for (const folder of folders) {
    const { name, version, license } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
    const files = readdirSync(folder).filter((file) => LICENCE.test(file))
    const texts = files.map((file) => readFileSync(join(folder, file), 'utf8').trim())
    const text = [`Licence: ${license}`, ...texts].join('\n\n')
    packages.set(text, [...(packages.get(text) ?? []), `${name} ${version}`])
  }
  return [...packages]
    .map(([text, names]) => `${names.join('\n')}\n\n${text}\n`)
    .join(`\n${'-'.repeat(80)}\n\n`)
}
