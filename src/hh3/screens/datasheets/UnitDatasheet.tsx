/*
 * Turns the ids in a page's address, or those given by a parent, into a unit and, if they lead to
 * one, its place in a force, called its seat. The seat decides where the rest comes from: with it,
 * the price, models, rules and wargear are those of the configured unit, and without it those
 * printed for a legion. HH3UnitDatasheet works out both once and hands them down. The battle mark
 * and the notes are the exceptions: their components read the running battle and the saved force
 * themselves, because the seat may come from a battle's copy.
 */
import { useLocalSearchParams } from 'expo-router'
import { memo, useDeferredValue, useMemo } from 'react'
import { View } from 'react-native'
import { hh3PhotoKey } from '@/basics/photoKeys'
import { tgHeresy as tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { isLocked } from '@/lists/locks'
import { AddPhotoButton } from '@/photos/buttons'
import { ThemeScope, useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { FactionBanner } from '@/ui/FactionBanner'
import { useOwnPicture } from '@/ui/factionArt'
import { LinkButton } from '@/ui/LinkButton'
import { NotesPanel } from '@/ui/NotesPanel'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { SplitPane } from '@/ui/SplitView'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { powersFromOptions, powersInSlot, printedPowers } from '../../battle/powers'
import { hh3SheetBattle, hh3SheetMark } from '../../battle/sheetMarks'
import { useHH3Battle } from '../../battle/useHH3Battle'
import { getHH3Faction, getHH3Unit, hh3DisplayRoles, useHH3Data } from '../../data/pack'
import type { HH3Data, HH3Model, HH3Unit } from '../../data/records'
import { modelsForLegion, modelsInForce } from '../../datasheets/profiles'
import { detachmentOf, detLegion, fillOfSlot, setFillNotes } from '../../lists/force'
import { offerCtxFor } from '../../lists/gates'
import { withCurrentNames } from '../../lists/nameChanges'
import { rulesWithForceTraits, rulesWithListTraits } from '../../lists/openTraits'
import { LEGIONS_SHARED_LIST } from '../../lists/pack'
import { effectiveRules } from '../../lists/rulesInEffect'
import { fieldedIn } from '../../lists/slotRescue'
import { choicesChangingUnit } from '../../lists/statMods'
import { unappliedConditionalRules, unearnedRules } from '../../lists/unearnedRules'
import { unitCost, unitMinCost } from '../../lists/unitCost'
import type { UnitInSlot } from '../../lists/unitInSlot'
import { forces, useForce } from '../../lists/useHH3Rosters'
import { Price } from '../unit/Price'
import { useHH3Theme } from '../useHH3Theme'
import { DestroyedToggle } from './DestroyedToggle'
import { Profile } from './Profile'
import { Gambits, SpecialRules } from './RulesPanels'
import { SheetsNotLoaded } from './SheetsNotLoaded'
import { ChosenLoadout, PrintedWargear, UnitUpgrades } from './Wargear'

/**
 * All values are strings because they come from the address. The unit counts as being in a force
 * only if `roster`, `det` and `slot` together lead to it; otherwise the page shows it as printed.
 */
export interface SheetParams {
  /** The unit's id. Its name is accepted too. */
  id: string
  /** Id of the army list that has the unit. */
  faction: string
  /** The legion whose own wargear is shown, if the unit isn't in a force. */
  legion?: string
  /** Where the unit is in a force: the ids of the force, the detachment and the slot. */
  roster?: string
  det?: string
  slot?: string
  /** "1" to show whether the unit is destroyed in the running battle. */
  battle?: string
  /** "1" to show the unit as it is in the battle: its force may have been changed since. */
  mustered?: string
}

/** The page of one datasheet. */
export const HH3UnitScreen = () => (
  <HH3UnitDatasheet {...useLocalSearchParams<Record<keyof SheetParams, string>>()} />
)

interface UnitDatasheetProps extends SheetParams {
  /** Shown beside a list. The parent must pass a `key` for each unit. */
  embedded?: boolean
}

/**
 * The three parts are found together or not at all, so the components below need just one check,
 * whether there is a seat.
 */
type Place = Pick<UnitInSlot, 'force' | 'detachment' | 'fill'>

/**
 * A unit's datasheet, as printed or as configured in its force. `memo` prevents a re-render if the page's URL changes
 * but the datasheet's own parameters don't.
 */
export const HH3UnitDatasheet = memo(function HH3UnitDatasheet(props: UnitDatasheetProps) {
  const { embedded = false, ...params } = props
  // The ids of the place default to empty strings, so the hooks and lookups below can run in the
  // same way for a unit outside any force.
  const { id, faction, roster = '', det = '', slot = '', battle, mustered } = params
  // What remains beside `data` is the state of loading, which the placeholder needs to tell "still
  // loading" from "not found".
  const { data, ...load } = useHH3Data()
  const theme = useHH3Theme(faction)
  const saved = useForce(roster)
  // The battle's copy of the force. The other player's force may not be saved on this phone.
  const fighting = useHH3Battle(({ session }) => session?.linkedRosters?.find((force) => force.id === roster))
  // Both copies can exist and differ. If a force was edited after the battle began, `mustered` "1"
  // shows it as it is in the battle, and otherwise the edited one appears. Each falls back to the
  // other, so an opponent's force that isn't saved here is found either way.
  const chosen = mustered === '1' ? (fighting ?? saved) : (saved ?? fighting)
  // Comes after the choice, so that names are updated in the saved force and in the battle's copy
  // alike. Without `data` there is no force yet.
  const force = data && chosen && withCurrentNames(data, chosen)
  const Frame = embedded ? SplitPane : Screen
  const unit = data && getHH3Unit(faction, id)
  // Covers data that is still missing as well as an id that matches nothing. The hooks of this
  // component all stand above this return and have to stay there.
  if (!unit) {
    return (
      <Frame>
        <SheetsNotLoaded
          title={tr('Datasheet Not Loaded')}
          text={tr('This datasheet is not loaded. Open the Horus Heresy home first.')}
          load={load}
          showBack={!embedded}
        />
      </Frame>
    )
  }
  const detachment = force && detachmentOf(force, det)
  const fill = fillOfSlot(detachment, slot)
  // The unit's place in its force. Undefined if the unit isn't in a force, or if its slot now holds another unit.
  const seat = force && detachment && fill?.unitId === unit.id ? { force, detachment, fill } : undefined
  // An ordinary list is named after its legion, so its id serves as the legion. The shared list
  // belongs to none, so without `legion` in the address the unit is shown for no particular
  // legion.
  const printedFor = params.legion ?? (faction === LEGIONS_SHARED_LIST ? undefined : faction)
  // In a force the legion of the detachment wins over the one in the address.
  const legion = seat ? detLegion(seat.force, seat.detachment) : printedFor
  // The banner and the button for adding a photo get the same key, so a photo added in the profile
  // panel is the one that the banner looks up.
  const photoKey = hh3PhotoKey(faction, unit.id, legion)
  // The price is that of the chosen configuration, or without a seat the least that the unit can
  // cost.
  return (
    <ThemeScope theme={theme}>
      <Frame>
        <Head
          unit={unit}
          faction={faction}
          photoKey={photoKey}
          points={seat ? unitCost(unit, seat.fill.config) : unitMinCost(unit)}
          showBack={!embedded}
        />
        <Tags data={data} unit={unit} faction={faction} seat={seat} />
        <FieldedIn data={data} unit={unit} legion={legion} list={faction} />
        <UnitBody
          data={data}
          unit={unit}
          legion={legion}
          seat={seat}
          photoKey={photoKey}
          inBattle={battle === '1'}
        />
      </Frame>
    </ThemeScope>
  )
})

interface HeadProps {
  unit: HH3Unit
  faction: string
  photoKey: string
  points: number
  showBack: boolean
}

/**
 * If the faction isn't found, the line above the title falls back to the name of the game. The
 * price is told whether it lies on a photo.
 */
function Head({ unit, faction, photoKey, points, showBack }: HeadProps) {
  const photo = useOwnPicture(photoKey)
  return (
    <FactionBanner
      compact
      showBack={showBack}
      overline={tg(getHH3Faction(faction)?.name ?? tr('Horus Heresy'))}
      title={tg(unit.name)}
      photo={photo}
      right={<Price points={points} onArt={photo !== undefined} />}
    />
  )
}

/**
 * Further roles are dropped without a hint, unlike the detachments below, whose remainder is
 * counted.
 */
const MOST_ROLES = 3

interface TagsProps {
  data: HH3Data
  unit: HH3Unit
  faction: string
  seat: Place | undefined
}

function Tags({ data, unit, faction, seat }: TagsProps) {
  useThemeRepaint()
  const wayTo = useWayToPage()
  const { id, maxPerArmy } = unit
  // Choices matter only for a configured unit; as printed there are none to pass on.
  const changers = seat ? choicesChangingUnit({ data, ...seat, unit }) : []
  // `p` is left out if there are no such choices, as spreading the length 0 adds nothing. Two
  // choices "a" and "b" give `p` as "a,b".
  const opened = { f: faction, u: id, ...(changers.length && { p: changers.join(',') }) }
  return (
    <View style={styles.tags}>
      {hh3DisplayRoles(unit)
        .slice(0, MOST_ROLES)
        .map((role) => (
          <Tag key={role} small accent label={role} />
        ))}
      {maxPerArmy !== undefined && <Tag small label={tr('Max {maxPerArmy} per army', { maxPerArmy })} />}
      <View style={styles.simulate}>
        <LinkButton small label={tr('Simulate')} {...wayTo('threat', opened)} />
      </View>
    </View>
  )
}

/**
 * With six detachments, four are named, followed by "and 2 more".
 */
const MOST_NAMES = 4

interface PrintedProps {
  data: HH3Data
  unit: HH3Unit
  legion: string | undefined
}

/** The detachments that have a slot for the unit. */
function FieldedIn({ data, unit, legion, list }: PrintedProps & { list: string }) {
  useThemeRepaint()
  const roles = useMemo(() => fieldedIn(data, unit, legion, list), [data, unit, legion, list])
  return roles.map(({ role, detachments }) => {
    // Zero or negative if all names fit, for example -1 for three detachments; the text about the
    // rest is then left out.
    const more = detachments.length - MOST_NAMES
    return (
      <View key={role} style={styles.fielded}>
        <Text variant="bodySm" tone="accent" style={styles.slot}>
          {tr('{role} slot', { role })}
        </Text>
        <Text variant="bodySm" tone="secondary" style={styles.detachments}>
          {detachments.slice(0, MOST_NAMES).map(tg).join(', ')}
          {more > 0 && ` ${trn(more, 'and {n} more', 'and {n} more')}`}
        </Text>
      </View>
    )
  })
}

interface UnitBodyProps extends PrintedProps {
  seat: Place | undefined
  photoKey: string
  inBattle: boolean
}

/** The panels below the banner. */
function UnitBody({ data, unit, legion, seat, photoKey, inBattle }: UnitBodyProps) {
  // The parts are taken out because `seat` is a new object in each render of the page. As a
  // dependency it would defeat the memo below, while its parts can stay the same. The empty object
  // lets the hook run without a seat.
  const { force, detachment, fill } = seat ?? {}
  const models = useMemo(
    () =>
      force && detachment && fill
        ? modelsInForce({ data, force, detachment, fill, unit })
        : modelsForLegion(unit, legion),
    [data, force, detachment, fill, unit, legion],
  )
  // The battle view needs a seat to find the unit's mark, so a unit without one gets the plain
  // profile even if `battle` is set.
  return (
    <>
      <Panel
        accent
        title={tr('Profile')}
        headerRight={<AddPhotoButton photoKey={photoKey} title={tg(unit.name)} />}
      >
        {inBattle && seat ? (
          <FightingProfile models={models} unit={unit} seat={seat} />
        ) : (
          <Profile models={models} />
        )}
      </Panel>
      <LowerPanels data={data} unit={unit} legion={legion} seat={seat} />
    </>
  )
}

/** Renders the panels below the fold a moment later. */
function LowerPanels({ data, unit, legion, seat }: PrintedProps & Pick<UnitBodyProps, 'seat'>) {
  // False in the first render and true in one that React schedules right after it, so the banner
  // and the profile appear first. It stays true until the component unmounts; a new `key` for each
  // unit therefore starts the delay afresh.
  const complete = useDeferredValue(true, false)
  if (!complete) return null
  // Stands below the check so that the first render doesn't spend time on working out rules that
  // it won't show.
  const { gambits, ...rules } = rulesOf(data, unit, legion, seat)
  return (
    <>
      {seat ? (
        <Loadout data={data} unit={unit} seat={seat} />
      ) : (
        <PrintedWargear unit={unit} legion={legion} />
      )}
      <UnitUpgrades unit={unit} legion={legion} />
      <SpecialRules {...rules} inForce={seat !== undefined} />
      {seat && <Notes seat={seat} />}
      <Gambits gambits={gambits} />
    </>
  )
}

interface FightingProfileProps {
  models: readonly HH3Model[]
  unit: HH3Unit
  seat: Place
}

/** The characteristics of a unit in a force. Those of a destroyed unit are pale. */
function FightingProfile({ models, unit, seat: { force, detachment, fill } }: FightingProfileProps) {
  // Must come before the next selector, which uses the place found here.
  const place = useHH3Battle(({ session, link }) => hh3SheetBattle(session, force, link?.seat))
  // The unit id goes along with the two keys, so the mark is asked for this unit and not just for
  // its slot.
  const row = { detKey: detachment.key, slotKey: fill.slotKey, unitId: unit.id }
  const mark = useHH3Battle(({ session }) => hh3SheetMark(session, place, row))
  return (
    <View style={styles.fighting}>
      <View style={mark?.destroyed && styles.destroyed}>
        <Profile models={models} />
      </View>
      {place && mark && <DestroyedToggle mark={mark} name={unit.name} writes={place.writes} />}
    </View>
  )
}

/**
 * Both branches return the same three lists, so LowerPanels needn't know which one ran. `rules`
 * holds what applies, `others` what the unit could still gain or lose, and `gambits` goes to a
 * panel of its own.
 */
function rulesOf(data: HH3Data, unit: HH3Unit, legion: string | undefined, seat: Place | undefined) {
  // Outside a force nothing has been chosen, so conditional rules and powers that come from
  // options are listed under `others`.
  if (!seat) {
    const { rules, gambits } = printedPowers(data, unit)
    const others = [...unappliedConditionalRules(unit, unit.rules), ...powersFromOptions(data, unit, legion)]
    return { rules: [...rulesWithListTraits(data, unit, legion), ...rules], others, gambits }
  }
  const here = { data, ...seat, unit }
  const { rules, gambits } = powersInSlot(here)
  // Used twice below: as the base that the force's traits are added to, and to find out which
  // rules are still unearned. Both must start from the same list.
  const own = effectiveRules(here)
  return { rules: [...rulesWithForceTraits(here, own), ...rules], others: unearnedRules(here, own), gambits }
}

function Loadout({ data, unit, seat }: { data: HH3Data; unit: HH3Unit; seat: Place }) {
  const { force, detachment, fill } = seat
  // Depends on the parts of the seat and not on `seat` itself, which is a new object whenever the
  // page renders.
  const context = useMemo(() => offerCtxFor(data, force, detachment, fill), [data, force, detachment, fill])
  return <ChosenLoadout unit={unit} config={fill.config} context={context} />
}

/** Notes on a unit in one of the player's own forces. They are saved with the force. */
function Notes({ seat: { force, detachment, fill } }: { seat: Place }) {
  const { key } = detachment
  const { slotKey, unitId } = fill
  // Read again by id, because the force in the seat may be the battle's copy while notes belong to
  // the saved one.
  const saved = useForce(force.id)
  const noted = fillOfSlot(saved && detachmentOf(saved, key), slotKey)
  // Without a saved force there is nowhere to keep notes. If the slot now holds another unit, its
  // notes would otherwise appear on this sheet and be overwritten from it.
  if (!saved || noted?.unitId !== unitId) return null
  // The owner joins all three ids, such as "f1|d2|s3", so that slots of different forces or
  // detachments stay apart. Saving edits `now`, the force at that moment, and not the copy from
  // this render, so changes made in between aren't lost.
  return (
    <NotesPanel
      notes={noted.notes}
      owner={`${force.id}|${key}|${slotKey}`}
      locked={isLocked(saved)}
      lockedEmpty={tr('No notes. Unlock the force to write some.')}
      placeholder={tr('Honours, battle scars, reminders for this unit.')}
      onSave={(text) => forces.edit(force.id, (now) => setFillNotes(now, key, slotKey, text))}
    />
  )
}

/**
 * The automatic margin pushes "Simulate" to the right end of its row. The names of the detachments
 * ask for a width of 180 and move below the slot's label if less is left beside it.
 */
const styles = themedSheet(() => ({
  tags: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.one + 2 },
  simulate: { marginLeft: 'auto' },
  fighting: { gap: Spacing.two },
  destroyed: { opacity: 0.32 },
  fielded: { flexDirection: 'row', flexWrap: 'wrap', columnGap: Spacing.two },
  slot: { minWidth: 108 },
  detachments: { flexGrow: 1, flexShrink: 1, flexBasis: 180 },
}))
