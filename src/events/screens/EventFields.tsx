/*
 * Draws the panels in which an organizer fills in an event, whether new or already stored. The
 * caller owns the form: every panel reads its values from form and reports an edit through change
 * as a patch, and nothing here saves. The only local state is whether a day's calendar is open, so
 * panels can come and go with the kind of event without losing input. The presence of stored hides
 * choices that are fixed once the event exists. Typed numbers stay strings of digits throughout.
 */
import { type ReactNode, useState } from 'react'
import { View } from 'react-native'
import { listMyClubs } from '@/community/service/clubs'
import { useQuery } from '@/community/useQuery'
import { VenueFinder } from '@/community/VenueFinder'
import { EVENT_KIND_LABEL, type EventKind, hasPairingChoice, type PairingMethod } from '@/events/kinds'
import { tr, trc, trk } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { DayCalendar } from '@/ui/Calendar'
import { Chip } from '@/ui/Chip'
import { prettyDate } from '@/ui/dates'
import { NUMERIC_INPUT } from '@/ui/Field'
import { FieldButton } from '@/ui/FieldButton'
import { FormPanel } from '@/ui/FormPanel'
import { GameSizePicker } from '@/ui/GameSizePicker'
import { Labelled } from '@/ui/Labelled'
import { SwitchRow } from '@/ui/SwitchRow'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { type EventForm, withEventKind } from './eventForm'
import { useEventGameAdapter } from './game'

/**
 * Takes just the fields that changed, and the caller merges them into the form. Clearing a day, a
 * club or a venue sends the key with the value undefined, so the merge must apply such keys and
 * not skip them.
 */
type Change = (patch: Partial<EventForm>) => void

/**
 * Shared by all the panels, so that EventFields can spread the same props into each. A missing
 * stored means that the event is being created.
 */
interface PartProps {
  form: EventForm
  change: Change
  /** Set for an event that exists already: its kind can't be changed, nor its game size once it has rounds. */
  stored?: { hasRounds: boolean }
}

/**
 * The Record type makes the compiler ask for a label when a pairing method is added. The order of
 * the keys is the order of the chips, and tr is applied in Choices at render time.
 */
const PAIRING_LABEL: Readonly<Record<PairingMethod, string>> = {
  swiss: trk('Swiss'),
  open: trk('Players log their games'),
  elimination: trk('Elimination'),
}

/**
 * T ties the three together: value and the argument of onChange can only be keys of labels.
 */
interface ChoicesProps<T extends string> {
  labels: Readonly<Record<T, string>>
  value: T
  onChange: (value: T) => void
}

/**
 * A radio group with one chip per key of labels, in the order in which the keys are written. The
 * cast is needed because Object.keys returns plain strings. Pressing the chip that is already on
 * calls onChange again with the same value.
 */
const Choices = <T extends string>({ labels, value, onChange }: ChoicesProps<T>) => (
  <View accessibilityRole="radiogroup" style={styles.chips}>
    {(Object.keys(labels) as T[]).map((each) => (
      <Chip
        key={each}
        small
        role="radio"
        label={tr(labels[each])}
        on={each === value}
        onPress={() => onChange(each)}
      />
    ))}
  </View>
)

/** Form panels for everything that an organizer enters about an event. */
export function EventFields({ userId, ...parts }: PartProps & { userId: string }) {
  // userId is taken out of the props because only the player panel needs it, to load clubs.
  // Switching the kind away from league unmounts that panel, but its values stay in the form.
  return (
    <>
      <BasicFields {...parts} />
      {parts.form.kind === 'league' && <LeagueFields {...parts} />}
      <DateAndPlaceFields {...parts} />
      <PlayerFields {...parts} userId={userId} />
    </>
  )
}

/**
 * A new event offers kind, pairing and game size; a stored one without rounds offers only the
 * size; one with rounds offers none of the three. The number of rounds depends on the pairing
 * alone. A change of kind goes through withEventKind, which gets the whole form and returns the
 * patch, while the other inputs patch just their own field.
 */
function BasicFields({ form, change, stored }: PartProps) {
  const { accent } = useFactionTheme().faction
  const { sizes } = useEventGameAdapter()
  return (
    <FormPanel title={tr('Event')}>
      <TextField
        label={tr('NAME')}
        placeholder={tr('Spring GT')}
        maxLength={120}
        value={form.name}
        onChangeText={(name) => change({ name })}
      />
      {!stored && (
        <Labelled label={tr('KIND')}>
          <Choices<EventKind>
            labels={EVENT_KIND_LABEL}
            value={form.kind}
            onChange={(kind) => change(withEventKind(form, kind))}
          />
        </Labelled>
      )}
      {!stored && hasPairingChoice(form.kind) && (
        <Labelled label={tr('PAIRINGS')}>
          <Choices labels={PAIRING_LABEL} value={form.pairing} onChange={(pairing) => change({ pairing })} />
        </Labelled>
      )}
      {!stored?.hasRounds && (
        <Labelled label={tr('GAME SIZE')}>
          <GameSizePicker
            dense
            sizes={sizes}
            accent={accent}
            value={form.pointsLimit}
            onChange={(pointsLimit) => change({ pointsLimit })}
          />
        </Labelled>
      )}
      {form.pairing === 'swiss' && (
        <NumberField
          label={tr('ROUNDS')}
          maxLength={2}
          value={form.rounds}
          onChange={(rounds) => change({ rounds })}
        />
      )}
      <TextField
        label={tr('DESCRIPTION')}
        multiline
        maxLength={4000}
        value={form.description}
        onChangeText={(description) => change({ description })}
      />
    </FormPanel>
  )
}

/**
 * The venue's name and city serve only as placeholders for the place and the city. They show
 * through while those fields are empty and are not copied into them, so text that the organizer
 * typed survives a change of venue.
 */
function DateAndPlaceFields({ form, change }: PartProps) {
  return (
    <FormPanel title={tr('When and Where')}>
      <DayField label={tr('STARTS ON')} value={form.startsOn} onChange={(startsOn) => change({ startsOn })} />
      <VenueField form={form} change={change} />
      <TextField
        label={tr('PLACE')}
        placeholder={form.venue?.name}
        maxLength={200}
        value={form.location}
        onChangeText={(location) => change({ location })}
      />
      <TextField
        label={tr('CITY')}
        placeholder={form.venue?.city}
        maxLength={100}
        value={form.city}
        onChangeText={(city) => change({ city })}
      />
    </FormPanel>
  )
}

/**
 * Open registration and locked lists can be set here only while the event is being created; the
 * player limit, privacy and the hosting club remain editable afterwards.
 */
function PlayerFields({ form, change, stored, userId }: PartProps & { userId: string }) {
  // Falls back to an empty array while there is no data, so the club choice is simply absent until
  // the clubs are loaded.
  const clubs = useQuery(userId, () => listMyClubs(userId)).data ?? []
  // Keeps clubs where the user's membership is active and the role is anything but plain member.
  // If the form's clubId is not among them, neither "None" nor a club chip is on.
  const run = clubs.filter(({ role, status }) => status === 'active' && role !== 'member')
  return (
    <FormPanel title={tr('Players')}>
      <NumberField
        label={tr('MAX PLAYERS')}
        placeholder={tr('No limit')}
        value={form.maxPlayers}
        onChange={(maxPlayers) => change({ maxPlayers })}
      />
      {!stored && (
        <SwitchRow
          icon="community"
          title={tr('Registration open')}
          caption={tr('Players can join right away.')}
          value={form.registrationOpen}
          onChange={(registrationOpen) => change({ registrationOpen })}
        />
      )}
      <SwitchRow
        icon="lock"
        title={tr('Private')}
        caption={tr('Unlisted: only players with the code can find it.')}
        value={form.isPrivate}
        onChange={(isPrivate) => change({ isPrivate })}
      />
      {!stored && (
        <SwitchRow
          icon="datasheets"
          title={tr('Lock lists')}
          caption={tr('A list that was handed in can’t be changed until the event is over.')}
          value={form.lockLists}
          onChange={(lockLists) => change({ lockLists })}
        />
      )}
      {run.length > 0 && (
        <Labelled label={tr('HOSTED BY')}>
          <View style={styles.chips}>
            <Chip
              small
              role="radio"
              label={trc('club', 'None')}
              on={!form.clubId}
              onPress={() => change({ clubId: undefined })}
            />
            {run.map(({ club }) => (
              <Chip
                key={club.id}
                small
                role="radio"
                label={club.name}
                on={form.clubId === club.id}
                onPress={() => change({ clubId: club.id })}
              />
            ))}
          </View>
        </Labelled>
      )}
    </FormPanel>
  )
}

// ---- A league ----

function LeagueFields({ form, change }: PartProps) {
  // The steps may be empty, in which case no rows are drawn and "Remove Last" is hidden.
  const { steps } = form
  // Builds a new array with a patched copy of one step and leaves the form's own objects
  // untouched. With weeks '2' and '2', changeStep(0, { weeks: '3' }) gives '3' and '2', and both
  // points stay as they were.
  const changeStep = (at: number, patch: Partial<EventForm['steps'][number]>) =>
    change({ steps: steps.map((step, each) => (each === at ? { ...step, ...patch } : step)) })
  // The last step runs to the end of the season, so it has no input for weeks, though its weeks
  // value stays in the form. At a limit of 1000, adding two steps gives { points: '1000', weeks:
  // '2' } twice: the first row then shows its 2 weeks and the second the season text. Using the
  // index as key works because steps are added and removed only at the end.
  return (
    <FormPanel title={tr('League')}>
      <DayField
        label={tr('SEASON STARTS')}
        value={form.seasonStart}
        onChange={(seasonStart) => change({ seasonStart })}
      />
      <DayField
        label={tr('SEASON ENDS')}
        value={form.seasonEnd}
        onChange={(seasonEnd) => change({ seasonEnd })}
      />
      <SwitchRow
        icon="laurel"
        title={tr('Ladder')}
        caption={tr('Ranks on win rate instead of points.')}
        value={form.ladder}
        onChange={(ladder) => change({ ladder })}
      />
      <Row>
        <NumberField
          label={tr('GAMES THAT COUNT')}
          placeholder={trc('games', 'All')}
          value={form.maxGames}
          onChange={(maxGames) => change({ maxGames })}
        />
        <NumberField
          label={tr('PER OPPONENT')}
          placeholder={trc('games', 'All')}
          value={form.maxGamesPerOpponent}
          onChange={(maxGamesPerOpponent) => change({ maxGamesPerOpponent })}
        />
        <NumberField
          label={tr('TO QUALIFY')}
          placeholder="0"
          value={form.minGames}
          onChange={(minGames) => change({ minGames })}
        />
      </Row>
      <Labelled label={tr('GAME SIZE BY WEEK')}>
        {steps.map((step, at) => (
          <Row key={at}>
            <NumberField
              label={tr('POINTS')}
              value={step.points}
              onChange={(points) => changeStep(at, { points })}
            />
            {at < steps.length - 1 ? (
              <NumberField
                label={tr('WEEKS')}
                value={step.weeks}
                onChange={(weeks) => changeStep(at, { weeks })}
              />
            ) : (
              <Text variant="caption" tone="muted" style={styles.rest}>
                {tr('to the end of the season')}
              </Text>
            )}
          </Row>
        ))}
        <Row>
          <AccentButton
            size="sm"
            variant="outline"
            title={tr('Add a Step')}
            onPress={() => change({ steps: [...steps, { points: String(form.pointsLimit), weeks: '2' }] })}
          />
          {steps.length > 0 && (
            <AccentButton
              size="sm"
              variant="ghost"
              title={tr('Remove Last')}
              onPress={() => change({ steps: steps.slice(0, -1) })}
            />
          )}
        </Row>
      </Labelled>
    </FormPanel>
  )
}

// ---- Fields ----

const Row = ({ children }: { children: ReactNode }) => <View style={styles.row}>{children}</View>

/**
 * The value is text, so a field can be empty while it is being edited. Turning it into a number is
 * left to whoever uses the form.
 */
interface NumberFieldProps {
  label: string
  /**
   * Four digits unless set; the rounds field lowers it to two.
   */
  maxLength?: number
  placeholder?: string
  value: string
  onChange: (value: string) => void
}

/**
 * The order of the props matters: field comes after the default maxLength so that a caller's value
 * wins, and onChangeText comes last so that the filter stays in place. The filter drops everything
 * but digits, so '1,500' is reported as '1500' and '-3' as '3'. Clearing the input reports an
 * empty string. The wrapping View lets fields in a Row share the width equally.
 */
const NumberField = ({ onChange, ...field }: NumberFieldProps) => (
  <View style={styles.field}>
    <TextField
      {...NUMERIC_INPUT}
      maxLength={4}
      {...field}
      onChangeText={(text) => onChange(text.replace(/\D/g, ''))}
    />
  </View>
)

interface DayFieldProps {
  label: string
  /**
   * Undefined means that no day is chosen. The button then shows the prompt, and the calendar
   * receives an empty string.
   */
  value: string | undefined
  onChange: (day: string | undefined) => void
}

/**
 * Keeps only the open state; the chosen day lives in the form. Pressing the button again closes
 * the calendar without reporting a change.
 */
function DayField({ label, value, onChange }: DayFieldProps) {
  const [open, setOpen] = useState(false)
  // Common end for choosing and clearing: it closes the calendar and then reports the day, or
  // undefined from "Clear".
  const pick = (day: string | undefined) => {
    setOpen(false)
    onChange(day)
  }
  // "Clear" needs both an open calendar and a chosen day, so a closed field can't be emptied by a
  // stray press.
  return (
    <Labelled label={label}>
      <FieldButton
        open={open}
        placeholder={!value}
        label={value ? prettyDate(value) : tr('Pick a day')}
        accessibilityLabel={`${label} ${value ? prettyDate(value) : ''}`}
        onPress={() => setOpen(!open)}
      />
      {open && <DayCalendar future value={value ?? ''} onChange={pick} />}
      {open && value && <AccentButton variant="ghost" title={tr('Clear')} onPress={() => pick(undefined)} />}
    </Labelled>
  )
}

/** Chooses the venue. The event gets the venue's name, city and position on the map. */
function VenueField({ form: { venue, venueName }, change }: PartProps) {
  // A chosen venue replaces the search with a single chip, and pressing it removes the venue. The
  // search then comes back empty, because picking had reset venueName.
  if (venue)
    return (
      <Labelled label={tr('VENUE')}>
        <View style={styles.chips}>
          <Chip on label={`${venue.name} ✕`} onPress={() => change({ venue: undefined })} />
        </View>
      </Labelled>
    )
  // Typing changes only venueName, the search text. The event has no venue until a result is
  // picked, and both fields then change in one patch, so no render shows the venue alongside the
  // old search text.
  return (
    <>
      <VenueFinder
        label={tr('VENUE')}
        placeholder={tr('Venue name or city')}
        value={venueName}
        onChangeText={(text) => change({ venueName: text })}
        onPick={(found) => change({ venue: found, venueName: '' })}
      />
      <Text variant="caption" tone="muted">
        {tr('Pick a venue so that players nearby can find the event.')}
      </Text>
    </>
  )
}

/**
 * Rows align at the bottom, so inputs stay level with each other even if one label takes more
 * lines than its neighbour.
 */
const styles = themedSheet(() => ({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: Spacing.two },
  field: { flex: 1 },
  // Lines the text up with the text in the field beside it.
  rest: { flex: 1, paddingBottom: 14 },
}))
