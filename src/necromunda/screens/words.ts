import type { GameResult } from '@/basics/gameResult'
import { newId } from '@/basics/ids'
import { joinWithColon, tr, trc, trn } from '@/i18n/tr'
import { factionName } from '../data/factions'
import { FIGHTER_STATES, roleName } from '../data/fighters'
import { INJURY_BANDS } from '../data/injuries'
import { fighterName, injuryCausingState, nameBeginsWith } from '../lists/gang'
import type { NecroFighter, NecroGang, NecroWeapon } from '../lists/records'

export const fightersText = (n: number): string => trn(n, '{n} fighter', '{n} fighters')

/** "House Escher · 8 fighters" */
export const gangCaption = ({ factionId, fighters }: NecroGang): string =>
  `${tr(factionName(factionId))} · ${fightersText(fighters.length)}`

/** The text beside a fighter's name, without parts with which the name already begins. */
export const detailsBesideName = (fighter: NecroFighter, ...parts: string[]): string =>
  parts.filter((part) => part && !nameBeginsWith(fighterName(fighter), part)).join(' · ')

/** "Death Maiden · Champion", or only the type if it is the same as the role. */
export function fighterCaption(fighter: NecroFighter): string {
  const { type, role } = fighter
  const english = roleName(role)
  const isRole = type.trim().toLowerCase() === english.toLowerCase()
  return detailsBesideName(fighter, type, isRole ? '' : tr(english))
}

/** Why a fighter can't fight: "Recovery: Misses the next battle while it heals." */
export function awayFighterText(fighter: NecroFighter): string {
  const band = INJURY_BANDS.find(({ id }) => id === injuryCausingState(fighter)?.band)
  if (band) return joinWithColon(tr(band.name), tr(band.text))
  return tr(FIGHTER_STATES.find(({ id }) => id === fighter.state)!.name)
}

/** "Rng 8" / 16" · S 3 · AP -1 · L 1 · Ammo 4+" */
export function weaponLine({ melee, short, long, s, ap, l, ammo }: NecroWeapon): string {
  const parts = [
    !melee && (short || long) && tr('Rng {short} / {long}', { short: short || '-', long: long || '-' }),
    s && `S ${s}`,
    ap && `AP ${ap}`,
    l && `L ${l}`,
    ammo && tr('Ammo {v}', { v: ammo }),
  ]
  return parts.filter(Boolean).join(' · ') || (melee ? tr('Melee') : tr('Ranged'))
}

export const creditsText = (credits: number): string => tr('{credits} credits', { credits })

export const resultName = (result: GameResult): string =>
  ({ win: trc('result', 'Won'), draw: trc('result', 'Drawn'), loss: trc('result', 'Lost') })[result]

/** Id and time for a new entry in a gang's log. */
export const newEntryIdAndTime = () => ({ id: newId('ev'), at: new Date().toISOString() })
