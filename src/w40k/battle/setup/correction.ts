/*
 * Compares a setup with the running battle and builds one correction from the differences: a patch
 * for the session and translated lines that tell the player what changes. Each comparing function
 * looks at one aspect and returns a `Part`, or undefined if there is nothing to correct.
 * `setupCorrectionOf` runs them in the order of `PARTS`, joins their lines, merges their patches,
 * and adds the first turn and the Combat Patrol boxes itself. The comparisons see only the setup,
 * the session and the list, not each other's patches, so two that touch related fields must agree
 * on who reports a change.
 */
import { isSameJson } from '@/basics/fields'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { isManualTracking } from '@/prefs/trackingMode'
import { Factions } from '@/theme/factionThemes'
import { BATTLE_READY_VP, isBattleReady } from '@/w40k/data/missions'
import { rosterEdition } from '@/w40k/data/registry'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { rosterPatrol } from '@/w40k/lists/formats/patrolLists'
import type { Roster } from '@/w40k/lists/records'
import { type SetupChange, turnOrderEditable } from '../engine/setupChange'
import type { BattleSession, SessionPatch } from '../records'
import { manualDrawsFor, secondaryModeFor } from '../rules/cards/secondaryDeck'
import { asGameType } from '../rules/formats/gameTypes'
import { kotcTableOf } from '../rules/formats/kotcBattle'
import { sameArmyList } from '../rules/marks'
import { myDisposition, primaryMissions } from './missions'
import { opponentArmyAtBegin, opponentDetachments, opponentDisposition, opponentPatrolBox } from './opponent'
import { playedGameType, playedTwist, realCardsSetting, type Setup } from './setup'

// Finds where the setup differs from the running battle.

export interface SetupCorrection extends SetupChange {
  /** Descriptions of the changes, for the player. */
  lines: string[]
}

/**
 * What one comparison found. `lines` may be empty although `patch` isn't; `setupCorrectionOf` then
 * supplies a general sentence if no other part has a line either.
 */
interface Part {
  patch: SessionPatch
  lines: string[]
}

/** The setup and the running battle that it is compared with. */
interface Both {
  setup: Setup
  session: BattleSession
  list: Roster
}

const part = (patch: SessionPatch, ...lines: string[]): Part => ({ patch, lines })

/**
 * Turns a list into one string, so that lists compare by content: ['A', 'B'] gives "A|B". A
 * missing list equals an empty one, and the same names in another order count as a difference.
 */
const namesOf = (names: readonly string[] = []) => names.join('|')
const namesText = (names: readonly string[]) => names.map((name) => tg(name)).join(', ') || tr('none')
const dispositionText = (name: string | undefined) => (name ? tg(name) : tr('unset'))
/**
 * An id without an entry in `Factions` is shown as it is.
 */
const factionText = (id: string) => tg(Factions[id]?.name ?? id)
const armyText = ({ name, factionName }: Pick<SharedArmy, 'name' | 'factionName'>) => ({
  name: tg(name),
  factionName: tg(factionName),
})

// ---- The player's side ----

function ownList({ session, list }: Both): Part | undefined {
  const { detachmentNames: myDetachments } = list
  // Another list replaces everything copied from a roster in one patch, detachments and paint
  // included. One line therefore covers it, and `ownPaint` stays out of the way.
  if (list.id !== session.rosterId)
    return part(
      {
        rosterId: list.id,
        rosterName: list.name,
        edition: rosterEdition(list),
        myFactionId: list.factionId,
        myDetachments,
        myBattleReady: isBattleReady(list.battleReady),
      },
      tr('Your army becomes {name} ({factionName}).', armyText(list)),
    )
  if (namesOf(myDetachments) === namesOf(session.myDetachments)) return undefined
  return part({ myDetachments }, tr('Your detachment becomes {d}.', { d: namesText(myDetachments) }))
}

/**
 * Handles paint only while the list is the same, since `ownList` already patches `myBattleReady`
 * for another list. Both values pass through `isBattleReady`, so they are compared after the same
 * conversion and not as stored.
 */
function ownPaint({ session, list }: Both): Part | undefined {
  const myBattleReady = isBattleReady(list.battleReady)
  if (list.id !== session.rosterId || myBattleReady === isBattleReady(session.myBattleReady)) return undefined
  const vp = BATTLE_READY_VP
  return part(
    { myBattleReady },
    myBattleReady
      ? tr('You are now Battle Ready, +{vp} VP.', { vp })
      : tr('You are no longer Battle Ready, -{vp} VP.', { vp }),
  )
}

/** Combat Patrols have no dispositions. */
const hasDispositions = (setup: Setup) => playedGameType(setup) !== 'combat-patrol'

/**
 * A missing disposition and an empty one count as equal. If the setup has none but the battle
 * does, the patch holds the key with the value undefined, which still counts as a change.
 */
function ownDisposition({ setup, session }: Both): Part | undefined {
  const disposition = myDisposition(setup)
  if (!hasDispositions(setup) || (disposition ?? '') === (session.myDisposition ?? '')) return undefined
  return part(
    { myDisposition: disposition },
    tr('Your Force Disposition becomes {d}.', { d: dispositionText(disposition) }),
  )
}

// ---- The opponent's side. If the opponent's phone is linked, it sends their army itself. ----

function opponentNamed({ setup: { choices }, session }: Both): Part | undefined {
  // An emptied name field doesn't erase the recorded name, and spaces around the name make no
  // difference.
  const oppName = choices.opponentName.trim()
  if (!oppName || oppName === session.opponentName) return undefined
  return part({ opponentName: oppName }, tr('Your opponent is recorded as “{oppName}”.', { oppName }))
}

/**
 * As with the name, a faction that isn't chosen leaves the recorded one alone.
 */
function opponentFaction({ setup: { choices }, session }: Both): Part | undefined {
  const { opponentFactionId } = choices
  if (!opponentFactionId || opponentFactionId === session.opponentFactionId) return undefined
  const fac = factionText(opponentFactionId)
  return part({ opponentFactionId }, tr("Your opponent's faction becomes {fac}.", { fac }))
}

/**
 * Patches only the session's own field. The copy of the disposition inside the opponent's army is
 * updated by `opponentArmy`.
 */
function theirDisposition({ setup, session }: Both): Part | undefined {
  const disposition = opponentDisposition(setup.choices)
  if (!hasDispositions(setup) || (disposition ?? '') === (session.opponentDisposition ?? '')) return undefined
  return part(
    { opponentDisposition: disposition },
    tr("Your opponent's Force Disposition becomes {d}.", { d: dispositionText(disposition) }),
  )
}

/**
 * Whether an army with units takes the place of the battle's. In a linked battle the answer is no,
 * whatever the setup holds. Armies without units are judged separately by `opponentArmy` and
 * `replacesPartner`.
 */
const replaces = (session: BattleSession, army: SharedArmy | undefined, old: SharedArmy | undefined) =>
  !session.roomCode && army !== undefined && army.units.length > 0 && !sameArmyList(army, old)

/**
 * Chooses a base army first, then lays the setup's detachments, disposition and paint over it. The
 * patch therefore holds a whole army, even if only one of these differs.
 */
function opponentArmy({ setup, session }: Both): Part | undefined {
  const old = session.opponentArmy
  const army = opponentArmyAtBegin(setup)
  const isNew = replaces(session, army, old)
  // An army entered by hand has no units. A different faction then means a different army.
  const isOther = isNew || (!session.roomCode && army && old && army.faction !== old.faction)
  // Unless the army is a different one, the battle's own record stays the base, so its units and
  // other fields survive. The setup's army fills in only where the battle has none.
  const base = isOther ? army : (old ?? army)
  if (!base) return undefined
  // Prefer the army's detachments: the detachment of a Combat Patrol isn't among the choices.
  const { detachments } = army ?? { detachments: opponentDetachments(setup.choices) }
  const disposition = opponentDisposition(setup.choices)
  const wasReady = isBattleReady(old?.battleReady)
  // In a linked battle the recorded paint is kept, which makes `isRepainted` false below.
  const battleReady = session.roomCode ? wasReady : setup.choices.opponentBattleReady
  const lines: string[] = []
  if (isNew) lines.push(tr("Your opponent's army becomes {name} ({factionName}).", armyText(base)))
  const hasOtherDetachments = namesOf(detachments) !== namesOf(old?.detachments)
  if (hasOtherDetachments)
    lines.push(tr("Your opponent's detachment becomes {d}.", { d: namesText(detachments) }))
  // Without a recorded army there is no earlier paint to differ from, so no VP line appears.
  const isRepainted = old !== undefined && battleReady !== wasReady
  // The line about a new army stands for its paint too. The patch carries `battleReady` either
  // way.
  if (isRepainted && !isNew)
    lines.push(
      battleReady
        ? tr('Your opponent is now Battle Ready, +{vp} VP.', { vp: BATTLE_READY_VP })
        : tr('Your opponent is no longer Battle Ready, -{vp} VP.', { vp: BATTLE_READY_VP }),
    )
  // A disposition that differs only inside the army record gives a patch without a line, because
  // `theirDisposition` does the telling for the session's field.
  const isSame = !hasOtherDetachments && !isRepainted && (disposition ?? '') === (old?.disposition ?? '')
  if (!isOther && isSame) return undefined
  // The three values come after `base`, so they win over what the army brought along.
  return part({ opponentArmy: { ...base, detachments, disposition, battleReady } }, ...lines)
}

/** Whether the partner's army has been replaced. For one entered by hand, any difference counts. */
const replacesPartner = (session: BattleSession, army: SharedArmy, old: SharedArmy | undefined) =>
  replaces(session, army, old) ||
  (!session.roomCode && !army.units.length && !old?.units.length && !isSameJson(army, old))

function partners({ setup: { choices }, session }: Both): Part | undefined {
  // What counts is whether the battle runs as doubles, not what the setup says.
  if (!session.doubles) return undefined
  const { myPartnerArmy: mine, opponentPartnerArmy: theirs } = choices
  const patch: SessionPatch = {}
  const lines: string[] = []
  if (mine && replacesPartner(session, mine, session.myPartnerArmy)) {
    // Army and name change together, so the name shown can't belong to the previous partner's
    // army.
    Object.assign(patch, { myPartnerArmy: mine, myPartnerName: mine.displayName ?? mine.name })
    lines.push(tr("Your partner's army becomes {name} ({factionName}).", armyText(mine)))
  }
  if (theirs && replacesPartner(session, theirs, session.opponentPartnerArmy)) {
    Object.assign(patch, {
      opponentPartnerArmy: theirs,
      opponentPartnerName: theirs.displayName ?? theirs.name,
    })
    lines.push(tr("Your opponent's partner's army becomes {name} ({factionName}).", armyText(theirs)))
  }
  // If neither partner changed, this part is empty and adds nothing to the merged patch or the
  // lines.
  return part(patch, ...lines)
}

// ---- The game ----

function missions({ setup, session }: Both): Part | undefined {
  const { me, opponent } = primaryMissions(setup)
  // Both missions are patched and named together, even if only one differs. A mission missing from
  // the session equals an empty name.
  if (me === (session.primaryMission ?? '') && opponent === (session.opponentPrimaryMission ?? ''))
    return undefined
  const [v, v2] = [me, opponent].map((name) => (name ? tg(name) : tr('n/a')))
  return part(
    { primaryMission: me, opponentPrimaryMission: opponent },
    tr('Primary missions become {v} for you, {v2} for your opponent.', { v, v2 }),
  )
}

function size({ setup, session }: Both): Part | undefined {
  const { pointsLimit } = setup.choices
  if (pointsLimit === session.pointsLimit) return undefined
  return part({ pointsLimit }, tr('The game size becomes {pointsLimit} pts.', { pointsLimit }))
}

function gameType({ setup, session }: Both): Part | undefined {
  const [now, old] = [playedGameType(setup), asGameType(session.gameType)]
  if (now === old) return undefined
  // When the special game type is dropped, `now` is undefined and the old type supplies the name,
  // as in "The game is no longer Combat Patrol." Any type but 'combat-patrol' is called King of
  // the Colosseum, so a further type would need its own case.
  const name = (now ?? old) === 'combat-patrol' ? tr('Combat Patrol') : tr('King of the Colosseum')
  return part(
    { gameType: now },
    now ? tr('The game becomes {name}.', { name }) : tr('The game is no longer {name}.', { name }),
  )
}

function table({ setup, session }: Both): Part | undefined {
  const { kotcTable } = setup.choices
  if (kotcTable === kotcTableOf(session.kotcTable)) return undefined
  // Only 'other' is written out. The Colosseum is recorded by leaving the field undefined.
  return kotcTable === 'other'
    ? part({ kotcTable }, tr('The battle moves to another table.'))
    : part({ kotcTable: undefined }, tr('The battle moves to the Colosseum.'))
}

function twist({ setup, session }: Both): Part | undefined {
  const name = playedTwist(setup)
  // An empty twist in the session counts as none, so it doesn't differ from a setup without a
  // twist.
  if (name === (session.twist || undefined)) return undefined
  return part(
    { twist: name },
    name ? tr('The Twist in play becomes {twist}.', { twist: tg(name) }) : tr('The Twist is removed.'),
  )
}

function layout({ setup, session }: Both): Part | undefined {
  const { terrainLayout } = setup.choices
  // A battle without a recorded layout counts as variant A, so choosing A there corrects nothing.
  if (terrainLayout === (session.terrainLayout ?? 'A')) return undefined
  return part({ terrainLayout }, tr('The terrain layout becomes variant {terrainLayout}.', { terrainLayout }))
}

function defender({ setup, session }: Both): Part | undefined {
  const { defender: side } = setup.choices
  // No choice of defender means no correction, not that the defender is removed.
  if (!side || side === session.defender) return undefined
  const v = side === 'me' ? tr('you') : tr('your opponent')
  return part({ defender: side }, tr('The defender is recorded as {v}.', { v }))
}

function realCards({ setup, session }: Both): Part | undefined {
  if (isManualTracking(session)) return undefined
  // Gives a side's old and new setting. They are equal by construction if the side doesn't play
  // tactical missions, or if it is the opponent in a linked battle, so such a side never causes a
  // line.
  const drawn = (side: 'me' | 'opponent') => {
    const old = manualDrawsFor(session, side)
    const chosen =
      secondaryModeFor(session, side) === 'tactical' && !(side === 'opponent' && session.roomCode)
    return { old, now: chosen ? realCardsSetting(setup, side) : old }
  }
  const [mine, theirs] = [drawn('me'), drawn('opponent')]
  if (mine.now === mine.old && theirs.now === theirs.old) return undefined
  const lines: string[] = []
  if (mine.now !== mine.old)
    lines.push(
      mine.now
        ? tr('You draw your Secondary Missions from real cards from now on.')
        : tr('The app draws your Secondary Missions from now on.'),
    )
  if (theirs.now !== theirs.old) {
    // Takes the name typed in the setup first, since it may be corrected together with this
    // setting.
    const who = setup.choices.opponentName.trim() || session.opponentName || tr('Opponent')
    lines.push(
      theirs.now
        ? tr('{who}: Secondary Missions drawn from real cards from now on.', { who })
        : tr('{who}: Secondary Missions drawn by the app from now on.', { who }),
    )
  }
  // True if a side switches from the app to real cards while it has secondaries on record.
  const keepsCards =
    (mine.now && !mine.old && session.secondaries?.length) ||
    (theirs.now && !theirs.old && session.oppSecondaries?.length)
  if (keepsCards)
    lines.push(tr('Cards the app already drew stay until you put them back from the battle screen.'))
  // The opponent's setting is stored only where it differs from the player's, so both must be
  // written together. If both draw real cards and only the player switches to the app, the result
  // is undefined for the player and true for the opponent; without the second field, the opponent
  // would seem to have switched too.
  return part(
    {
      manualDraws: mine.now || undefined,
      oppManualDraws: theirs.now === mine.now ? undefined : theirs.now,
    },
    ...lines,
  )
}

/**
 * The parts of a correction, in the order in which players read them. The secondary mode and the Fixed missions can't
 * be corrected.
 */
const PARTS = [
  ownList,
  ownPaint,
  ownDisposition,
  opponentNamed,
  opponentFaction,
  theirDisposition,
  opponentArmy,
  partners,
  missions,
  size,
  gameType,
  table,
  twist,
  layout,
  defender,
  realCards,
]

/** The Combat Patrol boxes of both sides, which are corrected together with the armies. */
const patrolsOf = (setup: Setup, list: Roster): SessionPatch =>
  playedGameType(setup) === 'combat-patrol'
    ? {
        patrols: {
          ...(rosterPatrol(list) && { me: rosterPatrol(list)!.id }),
          ...(opponentPatrolBox(setup) && { opponent: opponentPatrolBox(setup)!.id }),
        },
      }
    : {}

/** The correction that makes the battle match the setup; undefined if it already does. */
export function setupCorrectionOf(setup: Setup): SetupCorrection | undefined {
  const { battle: session, list, choices } = setup
  if (!session || !list) return undefined
  // A comparison that returns undefined becomes an empty list and drops out.
  const parts = PARTS.flatMap((compare) => compare({ setup, session, list }) ?? [])
  const lines = parts.flatMap((each) => each.lines)
  // Keys whose value is undefined survive the merge, so a removed twist still reaches the patch.
  const patch: SessionPatch = Object.assign({}, ...parts.map((each) => each.patch))
  const { firstTurn } = choices
  // The first turn travels beside the patch, and only while the turn order can still be edited.
  const turns = firstTurn && firstTurn !== session.firstTurn && turnOrderEditable(session)
  if (turns)
    lines.push(
      tr('{v} the first turn.', { v: firstTurn === 'me' ? tr('You take') : tr('Your opponent takes') }),
    )
  // Counts keys, not values, so { twist: undefined } is a change. The patrol boxes are added
  // afterwards and don't make a correction on their own.
  if (!Object.keys(patch).length && !turns) return undefined
  return {
    list,
    patch: { ...patch, ...patrolsOf(setup, list) },
    ...(turns && { firstTurn }),
    lines: lines.length ? lines : [tr('Some setup details were corrected.')],
  }
}
