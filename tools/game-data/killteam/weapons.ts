import type { KTWeapon } from '@/killteam/data/records'
import type { Node } from '../source/catalogue'
import { correctedName } from './corrections'

/** Signs before a weapon's name that mark it as melee or ranged. If there is none, a weapon with a range is ranged. */
const SIGNS = /^\s*[⚔⌖]?\uFE0F?\s*/u

const RULES_MENDED: [RegExp, string][] = [
  [/\*\*/g, ''],
  [/\bRang\b/g, 'Range'],
  [/\bPiercing(?=\d)/g, 'Piercing '],
  [/\b(Brutal|Lethal \d\+|Blast \d"?) (?=[A-Z])/g, '$1, '],
  [/\b(Blast|Torrent) (\d)(?!["\d])/g, '$1 $2"'],
  [/Dash Only/g, 'Dash only'],
  [/\s*'(?=,|$)/g, '*'],
  [/"\*/g, '"'],
]

/** Corrects slips in a weapon's rules, and separates them by commas, as in `Range 8", Piercing 1`. */
export function weaponRules(text: string): string {
  const mended = RULES_MENDED.reduce((now, [slip, right]) => now.replace(slip, right), text)
  const entries = mended.split(',').map((entry) => entry.replace(/\s+/g, ' ').trim())
  return entries.filter((entry) => entry && entry !== '-').join(', ')
}

export const characteristicText = (profile: Node, name: string): string =>
  String(profile.characteristics?.find((each) => each.name === name)?.$text ?? '').trim()

/** Converts a weapon's profile. `printed` is the same profile before the catalogue's modifiers. */
export function weaponOf(profile: Node, printed: Node): KTWeapon {
  const name = profile.name ?? ''
  const wr = weaponRules(characteristicText(profile, 'WR'))
  let [atk, hit] = [characteristicText(profile, 'ATK'), characteristicText(profile, 'HIT')]
  const dmg = characteristicText(profile, 'DMG')
  // Some changes to the hit roll are stored under the attacks.
  if (atk.endsWith('+')) [atk, hit] = [characteristicText(printed, 'ATK'), atk]
  return {
    id: profile.id,
    name: correctedName(name.replace(SIGNS, '').replace(/\s+/g, ' ').trim()),
    // One melee profile has the sign for ranged weapons, so look for "(melee)" in the name first.
    melee: name.includes('(melee)') || (!/\bRange \d/.test(wr) && !name.includes('⌖')),
    atk,
    hit,
    dmg: /^\d+\/\d+$/.test(dmg) ? dmg : '0/0',
    wr,
  }
}
