/*
 * Asks who played: one or two players a side, the player's own list, the opponent's name and
 * faction, and a partner for both sides in a doubles game. The panels keep the answers in the
 * shared form and read derived facts, such as the format and whether it is a doubles game, from
 * `game`. Longer choices open in sheets. Picking a list or the opponent's faction goes through a
 * helper that works out the new form from the previous one.
 */
import { tg } from '@/i18n/content'
import { joinWithColon, tr } from '@/i18n/tr'
import { CreateFirstItem, useCreateFirstItem } from '@/lists/CreateFirstItem'
import { EDITION_IDS, EDITION_NAMES } from '@/prefs/editions'
import { Factions, listAccentOf } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPage, Palette } from '@/theme/tokens'
import { FieldButton } from '@/ui/FieldButton'
import { FormPanel } from '@/ui/FormPanel'
import { Labelled } from '@/ui/Labelled'
import { PickerRow, PickerSheet, type SheetProps } from '@/ui/PickerSheet'
import { Segments } from '@/ui/Segments'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { opponentDetachmentsOffered, withChosenList, withOpponentFaction } from '@/w40k/battle/log/gameForm'
import { listsInOtherEditionText, useEditionId } from '@/w40k/data/edition'
import type { EditionId } from '@/w40k/data/records'
import { listsElsewhere, listsOf } from '@/w40k/data/registry'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { PatrolBoxPicker } from '../shared/PatrolBoxPicker'
import { useListPick } from '../shared/useListPick'
import { FactionPicker } from './FactionPicker'
import { useGameForm } from './useGameForm'

const LONGEST_NAME = 40

/**
 * Gives undefined for an id that `Factions` doesn't know, such as the empty string of a faction
 * not chosen yet, so callers must cope with having no accent.
 */
const accentOf = (factionId: string): string | undefined => {
  const accent = Factions[factionId]?.accent
  return accent && accentOnPage(accent)
}

/** Asks whether each side has one player or two. */
export function FormatPanel() {
  // The segments show `game.doubles`, the derived value, while a press writes `doubles` to the
  // form. Doubles can be picked only while `game.format` is undefined.
  const { game, change } = useGameForm()
  return (
    <FormPanel title={tr('Format')}>
      <Segments
        value={game.doubles ? 'doubles' : 'single'}
        onChange={(value) => change({ doubles: value === 'doubles' })}
        options={[
          { value: 'single', label: tr('1v1') },
          { value: 'doubles', label: tr('Doubles 2v2'), disabled: game.format !== undefined },
        ]}
      />
      {game.doubles && (
        <Text variant="caption" tone="secondary">
          {tr('Two players a side. Name each partner and their faction below.')}
        </Text>
      )}
    </FormPanel>
  )
}

/**
 * The button shows the chosen list, and the form's detachments beside its faction. In a doubles
 * game the partner's fields follow.
 */
export function YourArmyPanel() {
  const { form, game, change } = useGameForm()
  const sheet = useSheetController<'choices'>()
  const hasLists = useRosters((state) => state.allRosters.length > 0)
  const { army, detachments } = form
  const faction = Factions[army?.factionId ?? '']?.name
  // With a faction F and detachments A and B this gives "F · A, B". Without detachments it gives
  // just "F", since `filter` drops the empty part before the dot is added. An unknown faction
  // falls back to its id. With no list chosen, there is a text only if the player has no lists at
  // all.
  const sub = army
    ? [tg(faction ?? army.factionId), detachments.map((name) => tg(name)).join(', ')]
        .filter(Boolean)
        .join(' · ')
    : hasLists
      ? undefined
      : tr('No lists saved yet')
  return (
    <FormPanel title={tr('Your Army')}>
      <FieldButton
        label={army ? tg(army.name) : tr('Select a list')}
        placeholder={!army}
        sub={sub}
        accentColor={army && accentOf(army.factionId)}
        {...sheet.way('choices')}
      />
      {game.doubles && (
        <Partner
          name={form.partnerName}
          nameHint={tr('Your partner’s name')}
          onName={(partnerName) => change({ partnerName })}
          factionId={form.partnerFactionId}
          factionHint={tr('Your partner’s faction')}
          eyebrow={tr('LOG BATTLE · YOUR PARTNER')}
          onFaction={(partnerFactionId) => change({ partnerFactionId })}
        />
      )}
      <SheetHost of={sheet}>{(_, isOpen) => <ArmyPicker visible={isOpen} onClose={sheet.close} />}</SheetHost>
    </FormPanel>
  )
}

/**
 * Lists of the current edition come first, without a heading. Those of other editions follow under
 * the edition's name, and editions without lists are left out. If the current edition has no
 * lists, the sheet also offers to make one, even when other editions do have some.
 */
function ArmyPicker(props: SheetProps) {
  const { change } = useGameForm()
  const { setFaction } = useFactionTheme()
  const edition = useEditionId()
  const lists = useRosters((state) => state.allRosters)
  const ofEdition = listsOf(lists, edition)
  const elsewhere = listsElsewhere(lists, edition)
  // Puts the list into the form and switches the theme to its faction and colour. `change` gets a
  // function here, so `withChosenList` builds on the form as it is when the change is made, not on
  // the one from the render in which the row was tapped.
  const onPick = (list: Roster) => {
    change((before) => withChosenList(before, list))
    setFaction(list.factionId, list.colour)
  }
  // Both hooks get the same `onPick`, so a newly made list and a tapped one fill in the form in
  // the same way.
  const make = useCreateFirstItem(ofEdition, onPick)
  const { awaited, pick } = useListPick(props, onPick)
  // The rows call `pick` from `useListPick` instead of `onPick`, because a list may have to be
  // awaited before it can go into the form.
  const rowsOf = (id: EditionId) => <Armies lists={listsOf(lists, id)} awaited={awaited} onPick={pick} />
  return (
    <PickerSheet {...props} eyebrow={tr('LOG BATTLE · YOU')} title={tr('Your Army')}>
      {rowsOf(edition)}
      {EDITION_IDS.filter((id) => id !== edition && listsOf(lists, id).length > 0).map((id) => (
        <Labelled key={id} label={tr(EDITION_NAMES[id])}>
          {rowsOf(id)}
        </Labelled>
      ))}
      {!ofEdition.length && (
        <CreateFirstItem
          text={elsewhere ? listsInOtherEditionText(elsewhere) : tr('No lists yet. Forge a list first.')}
          title={tr('New List')}
          onMake={() => {
            // The sheet is closed first, so that it doesn't stay open behind the page for the new
            // list.
            props.onClose()
            make('/roster/new')
          }}
        />
      )}
    </PickerSheet>
  )
}

interface ArmiesProps {
  lists: readonly Roster[]
  /**
   * A picked list that isn't ready yet. Its row says that it is loading instead of naming the
   * faction.
   */
  awaited?: Roster
  onPick: (list: Roster) => void
}

/** A separate component, so that a closed sheet doesn't build these rows with every letter typed into the form. */
function Armies({ lists, awaited, onPick }: ArmiesProps) {
  // An awaited list is marked as chosen in place of the one in the form, so the mark follows the
  // tap at once. With neither, the id to compare is undefined and no row is marked.
  const { form } = useGameForm()
  return lists.map((list) => (
    <PickerRow
      key={list.id}
      label={tg(list.name)}
      sub={list === awaited ? tr('Loading…') : tg(Factions[list.factionId]?.name ?? list.factionName)}
      colour={listAccentOf(list) ?? Palette.text}
      chosen={list.id === (awaited ?? form.army)?.id}
      onPress={() => onPick(list)}
    />
  ))
}

interface PartnerProps {
  name: string
  nameHint: string
  onName: (name: string) => void
  /**
   * An empty string stands for no faction; the faction picker reports the same value for its first
   * row.
   */
  factionId: string
  factionHint: string
  eyebrow: string
  onFaction: (factionId: string) => void
}

/** The second player of a side. */
function Partner(props: PartnerProps) {
  // Serves both sides: values, texts and setters come in as props, so nothing here depends on
  // whose partner is being edited.
  const { name, nameHint, onName, factionId, factionHint, eyebrow, onFaction } = props
  const sheet = useSheetController<'choices'>()
  const faction = Factions[factionId]?.name
  return (
    <>
      <NameField hint={nameHint} value={name} onChange={onName} />
      <FieldButton
        label={faction ? tg(faction) : factionHint}
        placeholder={!faction}
        accentColor={accentOf(factionId)}
        {...sheet.way('choices')}
      />
      <SheetHost of={sheet}>
        {(_, isOpen) => (
          <FactionPicker
            visible={isOpen}
            onClose={sheet.close}
            eyebrow={eyebrow}
            title={tr('Partner Faction')}
            chosen={factionId}
            onPick={onFaction}
          />
        )}
      </SheetHost>
    </>
  )
}

/**
 * The hint is also the accessibility label, because a placeholder disappears once a name has been
 * typed.
 */
const NameField = ({
  hint,
  value,
  onChange,
}: {
  hint: string
  value: string
  onChange: (name: string) => void
}) => (
  <TextField
    accessibilityLabel={hint}
    placeholder={hint}
    maxLength={LONGEST_NAME}
    value={value}
    onChangeText={onChange}
  />
)

/**
 * What follows the faction button depends on the answers so far: nothing without a faction, the
 * box in a patrol game, and detachments otherwise. A new faction goes through
 * `withOpponentFaction` instead of just setting the id, since the box and the detachments in the
 * form depend on the faction.
 */
export function OpponentPanel() {
  const { form, game, change } = useGameForm()
  const sheet = useSheetController<'choices'>()
  const { opponentFactionId: factionId } = form
  const faction = Factions[factionId]?.name
  return (
    <FormPanel title={tr('Opponent')}>
      <NameField
        hint={tr('Opponent name')}
        value={form.opponentName}
        onChange={(opponentName) => change({ opponentName })}
      />
      <FieldButton
        label={faction ? tg(faction) : tr('Select opponent faction')}
        placeholder={!faction}
        accentColor={accentOf(factionId)}
        {...sheet.way('choices')}
      />
      {factionId !== '' && (game.format === 'combat-patrol' ? <TheirBox /> : <TheirDetachments />)}
      {game.doubles && (
        <Partner
          name={form.opponentPartnerName}
          nameHint={tr('Their partner’s name')}
          onName={(opponentPartnerName) => change({ opponentPartnerName })}
          factionId={form.opponentPartnerFactionId}
          factionHint={tr('Their partner’s faction')}
          eyebrow={tr('LOG BATTLE · THEIR PARTNER')}
          onFaction={(opponentPartnerFactionId) => change({ opponentPartnerFactionId })}
        />
      )}
      <SheetHost of={sheet}>
        {(_, isOpen) => (
          <FactionPicker
            visible={isOpen}
            onClose={sheet.close}
            eyebrow={tr('LOG BATTLE · OPPONENT')}
            title={tr('Opponent Faction')}
            chosen={factionId}
            onPick={(id) => change((before) => withOpponentFaction(before, id))}
          />
        )}
      </SheetHost>
    </FormPanel>
  )
}

/**
 * There are three cases: without a box a warning appears, a single offered box is shown as plain
 * text, and with several the player picks one. The box shown comes from the derived game, while a
 * pick is written to the form as `opponentBox`.
 */
function TheirBox() {
  const { form, game, change } = useGameForm()
  // The theme's accent steps in if the opponent's faction has none.
  const { accent } = useFactionTheme().faction
  const { offered, opponent } = game.boxes
  if (!opponent)
    return (
      <Text variant="caption" tone="danger">
        {tr('No Combat Patrol for this army.')}
      </Text>
    )
  if (offered.length === 1)
    return <Text variant="caption">{joinWithColon(tr('Combat Patrol'), tg(opponent.name))}</Text>
  return (
    <PatrolBoxPicker
      boxes={offered}
      value={opponent.id}
      onChange={(opponentBox) => change({ opponentBox })}
      accent={accentOf(form.opponentFactionId) ?? accent}
    />
  )
}

/**
 * Several detachments can be chosen, so a tap on a row switches it on or off and leaves the sheet
 * open.
 */
function TheirDetachments() {
  const { form, game, change } = useGameForm()
  const sheet = useSheetController<'choices'>()
  const { opponentFactionId, opponentDetachments: chosen } = form
  const offered = opponentDetachmentsOffered(opponentFactionId, game.edition)
  // If nothing is offered for this faction and edition, there is no button either. The hooks must
  // stay above this return, since React needs the same hook calls on each render.
  if (!offered.length) return null
  const accent = accentOf(opponentFactionId)
  // Makes a new array and keeps the order of choosing: with A and B chosen, tapping A leaves B,
  // and tapping A again gives B, A. The button names them in that order.
  const toggle = (name: string) =>
    change({
      opponentDetachments: chosen.includes(name)
        ? chosen.filter((other) => other !== name)
        : [...chosen, name],
    })
  return (
    <>
      <FieldButton
        label={chosen.map((name) => tg(name)).join(', ') || tr('Their detachments (optional)')}
        placeholder={!chosen.length}
        accentColor={chosen.length ? accent : undefined}
        {...sheet.way('choices')}
      />
      <SheetHost of={sheet}>
        {(_, isOpen) => (
          <PickerSheet
            several
            visible={isOpen}
            onClose={sheet.close}
            eyebrow={tr('LOG BATTLE · OPPONENT')}
            title={tr('Their Detachments')}
          >
            {offered.map((name) => (
              <PickerRow
                key={name}
                label={tg(name)}
                colour={chosen.includes(name) ? accent : undefined}
                chosen={chosen.includes(name)}
                onPress={() => toggle(name)}
              />
            ))}
          </PickerSheet>
        )}
      </SheetHost>
    </>
  )
}
