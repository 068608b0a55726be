import type { BySide } from '@/battle/sides'
import { primaryMissionFor } from '@/w40k/data/primaryMissions'
import { rosterEdition } from '@/w40k/data/registry'
import { applyTwistToMissions, twistByName } from '@/w40k/data/twists'
import { KOTC } from '@/w40k/lists/formats/kotc'
import { rosterPatrol } from '@/w40k/lists/formats/patrolLists'
import { twistStillOwed } from '../rules/formats/kotcBattle'
import { type TwistChooser, twistChooser } from '../rules/formats/twistBattle'
import { detachmentPoints } from '../rules/formats/twistPoints'
import { opponentDetachments, opponentDisposition, opponentPatrolBox } from './opponent'
import { playedGameType, playedTwist, type Setup } from './setup'

// Finds each side's primary mission from both armies' dispositions and the twist, or from their Combat Patrol boxes.

export function myDispositionChoices({ choices, list }: Pick<Setup, 'choices' | 'list'>): string[] {
  const partners = choices.doubles ? choices.myPartnerArmy?.disposition : undefined
  return [...new Set([list?.disposition, partners])].flatMap((name) => name || [])
}

/** The disposition that the player's side plays. In doubles, this is the disposition of one of the two armies. */
export function myDisposition(setup: Setup): string | undefined {
  const offered = myDispositionChoices(setup)
  const { teamDisposition } = setup.choices
  return teamDisposition && offered.includes(teamDisposition) ? teamDisposition : offered[0]
}

/** The primary mission of each side; an empty text while it isn't known yet. */
export function primaryMissions(setup: Setup): BySide<string> {
  const { choices, list } = setup
  if (playedGameType(setup) === 'combat-patrol')
    return {
      me: (list && rosterPatrol(list)?.mission.name) ?? '',
      opponent: opponentPatrolBox(setup)?.mission.name ?? '',
    }
  const [mine, theirs] = [myDisposition(setup), opponentDisposition(choices)]
  const { myMission, oppMission } = applyTwistToMissions(
    playedTwist(setup),
    choices.twistMission,
    primaryMissionFor(mine, theirs) ?? '',
    primaryMissionFor(theirs, mine) ?? '',
  )
  return { me: myMission, opponent: oppMission }
}

/** Whether the twist gives both players the same mission, and that mission still has to be picked. */
export const needsSharedMission = (setup: Setup): boolean =>
  twistByName(playedTwist(setup))?.affectsPrimary === 'mirror' && !setup.choices.twistMission

/**
 * Whether the players have decided against a twist in King of the Colosseum. A running battle without one counts as
 * decided.
 */
export const playsWithoutTwist = (setup: Setup): boolean =>
  playedGameType(setup) === 'kotc' &&
  !setup.choices.twist &&
  (setup.choices.noTwist === true || setup.battle !== null)

export const needsTwist = (setup: Setup): boolean =>
  twistStillOwed(playedGameType(setup) === 'kotc', setup.choices.twist, playsWithoutTwist(setup))

/** Who chooses the twist in King of the Colosseum. */
export function twistChooserOf({ choices, list }: Setup): TwistChooser {
  const { opponentFactionId, twistRollOff } = choices
  return twistChooser(
    detachmentPoints(rosterEdition(list), list?.factionId, list?.detachmentNames),
    detachmentPoints(KOTC.edition, opponentFactionId, opponentDetachments(choices)),
    twistRollOff,
  )
}
