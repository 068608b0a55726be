/*
 * Gathers what a battle needs, two sides of one or two forces each, a mission and the side that
 * goes first, and then starts it. Picks are held as roster ids, turned into rosters on rendering
 * and merged into one force per side; a refused merge blocks the start. In a linked room Side
 * One's phone decides: choices are shared through the battle store, and the other phones show them
 * in place of the full controls. Those phones move to the tracker once a battle appears, while the
 * deciding phone goes there by itself after starting.
 */
import { useRouter } from 'expo-router'
import { useRef, useState } from 'react'
import { rollD6 } from '@/basics/dice'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { getHH3HeroBanner } from '@/theme/hh3Banners'
import { ThemeScope } from '@/theme/ThemeProvider'
import { AccentButton } from '@/ui/AccentButton'
import { FactionBanner } from '@/ui/FactionBanner'
import { usePageEffect } from '@/ui/pageOpening'
import { Screen } from '@/ui/Screen'
import { forcesNotYetInSide, mergeForces, mergeRefusal } from '../../battle/doubles'
import { missionForRoll, seizeSteals } from '../../battle/missions'
import { reactionAllotment } from '../../battle/reactions'
import { type BothSides, type HH3Side, otherSide } from '../../battle/records'
import { battleSize } from '../../battle/session'
import { hh3Battle, useHH3Battle } from '../../battle/useHH3Battle'
import { useHH3Data } from '../../data/pack'
import type { HH3Data, HH3Mission } from '../../data/records'
import type { HH3Roster } from '../../lists/records'
import { forces as savedForces, useHH3Rosters } from '../../lists/useHH3Rosters'
import { BattleUnderway } from '../BattleUnderway'
import { HH3DataState } from '../DataState'
import { useHH3Theme } from '../useHH3Theme'
import { askToReplaceBattle } from './leaving'
import { Caption } from './parts'
import { ChoicesPanel } from './setup/ChoicesPanel'
import { DeploymentPanel } from './setup/DeploymentPanel'
import { ForcesToScan } from './setup/ForcesToScan'
import { LinkPanel } from './setup/LinkPanel'
import { MissionPanel } from './setup/MissionPanel'
import { SidePanel } from './setup/SidePanel'
import { TurnOrderPanel } from './setup/TurnOrderPanel'

const ROUND = '/hh3/battle/round'

/** Battle setup: who fights, which mission, and who goes first. */
export function HH3BattleSetupScreen() {
  const theme = useHH3Theme(undefined)
  const { data, ...load } = useHH3Data()
  return (
    <ThemeScope theme={theme}>
      {data ? (
        <Setup data={data} />
      ) : (
        <Screen>
          <FactionBanner overline={tr('Horus Heresy')} title={tr('Datasheets Not Loaded')} />
          <HH3DataState {...load} />
        </Screen>
      )}
    </ThemeScope>
  )
}

/** The forces of a side merged into one, or why they can't be merged. */
export interface SideForce {
  /**
   * At most one of the two fields is set. Both are undefined while the side has no force.
   */
  force?: HH3Roster
  refusal?: string
}

function sideForce(data: HH3Data, [first, second]: readonly HH3Roster[]): SideForce {
  // A lone force is used as it is. With no picks the result has an undefined force, which reads as
  // a side still to be chosen rather than as a refusal.
  if (!first || !second) return { force: first }
  const refusal = mergeRefusal(data, first, second)
  return refusal === undefined ? { force: mergeForces(first, second) } : { refusal }
}

/** Why the battle can't begin yet. */
function missingIn([one, two]: BothSides<SideForce>, mission: HH3Mission | undefined): string | undefined {
  // A refused pair also has no merged force, so this must come before the test for missing forces;
  // otherwise the player would be asked to choose forces already chosen. When nothing is missing,
  // the function falls through and returns undefined.
  const refusal = one.refusal ?? two.refusal
  if (refusal !== undefined) return tr('This pair cannot form a side: {v}.', { v: refusal })
  if (!one.force || !two.force) return tr('Choose both forces')
  if (!mission) return tr('Choose a mission')
}

/** Opens the tracker on a phone that has joined the room, as soon as the battle begins. */
function useFollowBattle(): void {
  const router = useRouter()
  // Any seat other than 0 counts as joined, spectators included. Seat 0 is left out because its
  // phone changes page when it starts the battle.
  const { isThere, joined } = useHH3Battle(({ session, link }) => ({
    isThere: session !== null,
    joined: link !== null && link.seat !== 0,
  }))
  // Starts from the present state, so opening this page during a battle doesn't jump to the
  // tracker. Only a change from no battle to a battle does.
  const wasThere = useRef(isThere)
  usePageEffect(() => {
    if (joined && isThere && !wasThere.current) router.replace(ROUND)
    wasThere.current = isThere
  }, [joined, isThere, router])
}

/** Shares the choices made on this phone with the others in the room, until the page is left. */
function useShareChoices(
  [one, two]: BothSides<string | undefined>,
  firstSide: HH3Side,
  missionId?: string,
): void {
  usePageEffect(() => {
    // The side that goes first has a value from the start, so it doesn't count as a choice. Until
    // a force or a mission is chosen, undefined is shared.
    const isChosen = one ?? two ?? missionId
    hh3Battle.choose(isChosen === undefined ? undefined : { forces: [one, two], firstSide, missionId })
  }, [one, two, firstSide, missionId])
  // The withdrawal is an effect of its own, with no dependencies, so that it runs on leaving. As a
  // cleanup of the effect above, it would also withdraw the choices each time one of them changed.
  usePageEffect(() => () => hh3Battle.choose(undefined), [])
}

const idsOf = (forces: readonly HH3Roster[]): string[] => forces.map(({ id }) => id)

function Setup({ data }: { data: HH3Data }) {
  const router = useRouter()
  const { saved, active } = useHH3Rosters(({ rosters, active }) => ({ saved: rosters, active }))
  const { underway, hydrated, seat, choices } = useHH3Battle(({ session, hydrated, link }) => ({
    underway: session,
    hydrated,
    seat: link?.seat,
    choices: link?.choices,
  }))
  // Spectators' phones and Side Two's phone follow the setup on Side One's phone.
  const follows = seat === 'watch' || seat === 1
  // Ids are stored rather than rosters, so an edited roster is picked up on the next render.
  const [chosen, setPicks] = useState<BothSides<readonly string[]>>([[], []])
  const [firstSide, setFirstSide] = useState<HH3Side>(0)
  const [missionId, setMissionId] = useState<string>()
  const [seize, setSeize] = useState<{ roll: number; stolen: boolean }>()
  useFollowBattle()

  const missions = data.battle?.missions ?? []
  const mission = missions.find(({ id }) => id === missionId)
  // An id without a saved roster gives an empty array, which flatMap drops. The order of picking
  // is kept.
  const picked = chosen.map((ids) => ids.flatMap((id) => saved.find((force) => force.id === id) ?? []))
  // Leaves out forces that were deleted meanwhile, so that others can take their place.
  const picks: BothSides<readonly string[]> = [idsOf(picked[0]!), idsOf(picked[1]!)]
  // Mapping a pair gives an array of unknown length, hence the cast back to a pair.
  const [one, two] = picked.map((forces) => sideForce(data, forces)) as BothSides<SideForce>
  // Stays undefined until both sides have a usable force, so one test covers both.
  const forces: BothSides<HH3Roster> | undefined = one.force && two.force && [one.force, two.force]
  const missing = missingIn([one, two], mission)
  useShareChoices([one.force?.name, two.force?.name], firstSide, missionId)

  const pick = (side: HH3Side, id: string) => {
    const now = picks[side]
    // With a and b picked, a tap on c gives a, b, c and is cut back to a, b, so a third force is
    // ignored. A tap on a leaves b, which then becomes the first of the side.
    const next = now.includes(id) ? now.filter((each) => each !== id) : [...now, id].slice(0, 2)
    // The new state is built from the filtered picks, so ids of deleted forces also drop out of
    // the state here.
    setPicks(side === 0 ? [next, picks[1]] : [picks[0], next])
  }
  const rollToSeize = () => {
    const roll = rollD6()
    const stolen = seizeSteals(roll)
    // The roll is stored even if it fails, so that the panel can show it. A successful roll swaps
    // whichever side is first now, from 0 to 1 or back; a second run from a double tap could swap
    // it again, hence the singleTap around the handler.
    setSeize({ roll, stolen })
    if (stolen) setFirstSide(otherSide(firstSide))
  }
  const begin = () => {
    // The button is disabled in this case too, but the test also narrows both values for the calls
    // below.
    if (!forces || !mission) return
    hh3Battle.start(data, forces, firstSide, mission)
    // With two phones, make the player's own force the active one, so that the battle sheets don't show the other
    // player's, which was imported last.
    const own = seat === 0 ? picked[0]! : []
    // The active force stays if it is one of the player's own pair; otherwise the first of them
    // becomes active. Without a link, or on another seat, the list is empty and nothing changes.
    if (own[0] && !own.some(({ id }) => id === active?.id)) savedForces.setActive(own[0].id)
    router.replace(ROUND)
  }
  // The force that the room has for Side Two. While it is undefined and this phone has forces to
  // bring, the shared choices leave Side Two out, since its own panel is shown below them.
  const theirChoice = choices?.forces[1]
  const panelOf = (side: HH3Side) => (
    <SidePanel
      key={side}
      data={data}
      side={side}
      saved={saved}
      picks={picks}
      refusal={[one, two][side]?.refusal}
      onPick={(id) => pick(side, id)}
      elsewhere={seat === 0 && side === 1}
    >
      {seat === 1 && side === 1 && <ForcesToScan forces={forcesNotYetInSide(theirChoice, picked[1]!)} />}
    </SidePanel>
  )
  // Whether this is Side Two's phone and has forces that it can share with Side One's phone.
  const brings = seat === 1 && saved.length > 0
  // A following phone gets the shared choices and perhaps its own side's panel; the mission, the
  // turn order and the start belong to the others. The start also waits for hydration, so that a
  // saved battle is known before it could be replaced, and replacing one asks first. A mission
  // roll that matches no mission keeps the present choice.
  return (
    <Screen>
      <FactionBanner
        image={getHH3HeroBanner()}
        overline={tr('Horus Heresy · Battle')}
        title={tr('Muster For War')}
        subtitle={follows ? undefined : forces ? sizeOf(data, forces) : missing}
      />
      {underway && <BattleUnderway onPress={() => router.replace(ROUND)} />}
      <LinkPanel />
      {follows && choices && (
        <ChoicesPanel
          choices={choices}
          data={data}
          sides={theirChoice === undefined && brings ? [0] : [0, 1]}
        />
      )}
      {follows && brings && panelOf(1)}
      {!follows && (
        <>
          {([0, 1] as const).map(panelOf)}
          <MissionPanel
            missions={missions}
            chosen={missionId}
            onChoose={(id) => setMissionId(id === missionId ? undefined : id)}
            onRoll={() => setMissionId(missionForRoll(missions, rollD6())?.id ?? missionId)}
          />
          <TurnOrderPanel
            names={[one.force?.name, two.force?.name]}
            firstSide={firstSide}
            onChoose={setFirstSide}
            seize={seize}
            onSeize={singleTap(rollToSeize)}
          />
          <DeploymentPanel data={data} forces={[one.force, two.force]} />
          {missing && <Caption>{missing}</Caption>}
          <AccentButton
            fullWidth
            title={tr('Begin The Battle')}
            disabled={!forces || !mission || !hydrated}
            onPress={() => (underway ? askToReplaceBattle(underway, begin) : begin())}
          />
        </>
      )}
    </Screen>
  )
}

function sizeOf(data: HH3Data, forces: BothSides<HH3Roster>): string {
  // The same limit is shown and used for the allotment, so the two numbers in the text agree.
  const pointsLimit = battleSize(forces)
  return tr('{pointsLimit} points · {reactionAllotment} reaction points a turn', {
    pointsLimit,
    reactionAllotment: reactionAllotment(data.battle, pointsLimit),
  })
}
