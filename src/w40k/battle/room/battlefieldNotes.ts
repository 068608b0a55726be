import { flip, type Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { twistByName } from '@/w40k/data/twists'
import { layoutShown, layoutsToChoose, playsInArena } from '../setup/battlefield'
import type { SetupChoices } from '../setup/choices'
import {
  type GamingTableChoices,
  playedGameType,
  playedTwist,
  playRulesOfSetup,
  type Setup,
} from '../setup/setup'

// Compares how two phones at one table have set up the battlefield.

interface Difference {
  mine: string
  theirs: string
}

const layoutOf = (setup: Setup): string | undefined =>
  playsInArena(setup) ? undefined : layoutShown(layoutsToChoose(setup), setup.choices.terrainLayout)?.v

/** How the terrain layouts differ; undefined if they don't, or if one of the phones has no choice of layouts. */
export function layoutDifference(setup: Setup, choices: SetupChoices): Difference | undefined {
  const [mine, theirs] = [layoutOf(setup), layoutOf({ ...setup, choices })]
  if (!mine || !theirs || mine === theirs) return undefined
  return { mine: tr('Layout {v}', { v: mine }), theirs: tr('Layout {v}', { v: theirs }) }
}

export function twistDifference(setup: Setup, twist: string | undefined): Difference | undefined {
  const mine = playedTwist(setup)
  const nameOf = (name: string | undefined) => (name ? tg(name) : tr('No Twist'))
  return (mine ?? '') === (twist ?? '') ? undefined : { mine: nameOf(mine), theirs: nameOf(twist) }
}

export const gamingTableChoicesOf = (setup: Setup): GamingTableChoices => ({
  terrainLayout: setup.choices.terrainLayout,
  twist: playedTwist(setup),
  defender: setup.choices.defender,
})

export interface BattlefieldNote {
  text: string
  isClash: boolean
  /** The other phone's setting, with the choices that apply it on this phone. */
  take?: { name: string; choices: Partial<SetupChoices> }
}

const otherDevice = (names: Difference): string =>
  tr('The other device is set to {theirs}, this one to {mine}. Set both to what you play.', { ...names })

function defenderNote(mine: Side | undefined, theirs: Side): BattlefieldNote | undefined {
  if (mine === flip(theirs)) return undefined
  if (!mine)
    return {
      isClash: false,
      text:
        theirs === 'me' ? tr('Your opponent picked: they defend.') : tr('Your opponent picked: you defend.'),
    }
  return {
    isClash: true,
    text:
      mine === 'me'
        ? tr(
            'You both picked yourselves as the defender. Settle who defends, then change it here or on the other device.',
          )
        : tr(
            'You each picked the other as the defender. Settle who defends, then change it here or on the other device.',
          ),
  }
}

/**
 * Notes on how the terrain layout, Twist and defender differ between the linked phones. Empty if the other phone hasn't
 * sent its settings.
 */
export function battlefieldNotes(setup: Setup): BattlefieldNote[] {
  const { choices, room, battle } = setup
  const theirs = room.phase === 'connected' && !battle ? room.theirTable : undefined
  if (!theirs) return []
  const notes: (BattlefieldNote | undefined)[] = []

  const { terrainLayout, twist, defender } = theirs
  const layout = terrainLayout && layoutDifference(setup, { ...choices, terrainLayout })
  if (layout)
    notes.push({
      isClash: true,
      text: otherDevice(layout),
      take: { name: layout.theirs, choices: { terrainLayout, layoutRoll: undefined } },
    })

  const mayTwist = playedGameType(setup) !== 'combat-patrol' && playRulesOfSetup(setup).missionCards
  // Ignore a twist that this app doesn't know: the other phone may run a newer version.
  const isKnown = !twist || twistByName(twist) !== undefined
  const twists = mayTwist && isKnown ? twistDifference(setup, twist) : undefined
  if (twists)
    notes.push({
      isClash: true,
      text: otherDevice(twists),
      take: twist ? { name: twists.theirs, choices: { twist, noTwist: undefined } } : undefined,
    })

  if (defender) notes.push(defenderNote(choices.defender, defender))
  return notes.flatMap((note) => note ?? [])
}
