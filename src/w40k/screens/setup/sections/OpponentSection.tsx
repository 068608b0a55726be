/*
 * Collects who the opponent is and what they play, in one of two views. Without an army it offers
 * ways to bring one in, plus manual fields for name, faction and detachments. With an army it
 * shows that army's data and a button to clear it. Both views write to the same setup choices, so
 * a pick, a paste or a linked phone that fills in the army switches the view at once. The sheet of
 * saved lists belongs to the section itself, while the other sheets belong to the view or block
 * that opens them.
 */
import { createContext, type ReactNode, use } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { EDITION_NAMES } from '@/prefs/editions'
import { Factions } from '@/theme/factionThemes'
import { accentOnPage, Spacing } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { DataRow } from '@/ui/DataRow'
import { FieldButton } from '@/ui/FieldButton'
import { Icon, type IconName } from '@/ui/Icon'
import { Labelled } from '@/ui/Labelled'
import { Panel } from '@/ui/Panel'
import type { SheetProps } from '@/ui/PickerSheet'
import { usePageEffect } from '@/ui/pageOpening'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import type { PressHandlers } from '@/ui/wayTo'
import { withArmySharedByFriend, withOpponentArmy, withoutOpponent } from '@/w40k/battle/setup/choices'
import {
  armyOfOtherEdition,
  opponentDispositionChoices,
  opponentPatrolBox,
  opponentPatrolBoxes,
} from '@/w40k/battle/setup/opponent'
import { missingOpponentDetails } from '@/w40k/battle/setup/readiness'
import { playedGameType } from '@/w40k/battle/setup/setup'
import { rosterEdition } from '@/w40k/data/registry'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { SharedArmySheetButton } from '../../army/ArmySheetButton'
import { BattleReadyRow } from '../../shared/BattleReadyRow'
import { PasteListSheet } from '../../shared/PasteListSheet'
import { PatrolBoxPicker } from '../../shared/PatrolBoxPicker'
import { ClearButton } from '../ClearButton'
import { FriendArmyListNotes } from '../FriendArmyListNotes'
import { FriendButton, FriendSheet } from '../FriendSheet'
import { LegalityNote } from '../LegalityNote'
import { PartnerBlock } from '../PartnerBlock'
import { OpponentListPicker } from '../pickers/ListPickers'
import {
  OpponentDetachmentPicker,
  OpponentDispositionPicker,
  OpponentFactionPicker,
} from '../pickers/OpponentPickers'
import { RequiredNote } from '../RequiredNote'
import { LinkNote } from '../room/LinkNote'
import { useLinkedSetup, useRoomSheet } from '../room/RoomProvider'
import { useChangeSetup, useSetup } from '../SetupProvider'
import { useSideColours } from '../SideColours'
import { sectionStyle } from './sectionStyle'

/**
 * Applied on each edit, so the stored name never grows past what `cutText` allows for this limit,
 * including when a long text is pasted in.
 */
const NAME_MAX = 40
/** Two buttons, side by side if both titles fit, otherwise stacked. */
const BUTTON_ROW = { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two } as const
/**
 * Two items at 45% leave 10% of the row for the gap: in a row 300 wide they claim 135 each, and
 * `flexGrow` shares out the rest. If one button is absent, the other grows to the full width.
 */
const HALF = { flexGrow: 1, minWidth: '45%', paddingHorizontal: Spacing.two } as const

/** The opponent, entered by hand or with an army that was imported. */
export function OpponentSection() {
  const { accent } = useSideColours().opponent
  const { army, doubles } = useSetup(({ choices }) => ({
    army: choices.opponentArmy,
    doubles: choices.doubles,
  }))
  // One entry for each missing detail. They are translated one by one and joined with commas, and
  // an empty list hides the note.
  const lacks = useSetup(missingOpponentDetails)
  // Declared here, not beside its button: picking an army replaces the button while the sheet is still closing.
  const lists = useSheetController<'lists'>()
  // Close the sheet if a linked phone sends its army, which a pick from the sheet would replace.
  usePageEffect(() => {
    // The open state is read when the effect runs and isn't a dependency: what should close the
    // sheet is the arrival of an army, not the opening of the sheet.
    if (army && lists.get().isOpen) lists.close()
  }, [army, lists])
  return (
    <Panel title={tr('Opponent')} accentColor={accent}>
      <View style={sectionStyle}>
        <LinkNote />
        {army ? <KnownArmy army={army} /> : <TypedOpponent wayToLists={lists.way('lists')} />}
        <EditionNote />
        {lacks.length > 0 && (
          <RequiredNote
            text={tr('Required: the opponent’s {join} must be set before the battle can begin.', {
              join: lacks.map((word) => tr(word)).join(', '),
            })}
          />
        )}
        {doubles && <PartnerBlock side="opponent" />}
        <SheetHost of={lists}>
          {(_, isOpen) => <OpponentListPicker visible={isOpen} onClose={lists.close} />}
        </SheetHost>
      </View>
    </Panel>
  )
}

/** Warns if another player's army is of a different edition. */
function EditionNote() {
  // `army` is set only when its edition differs, so its absence covers both a matching army and no
  // army at all.
  const { mine, army } = useSetup((setup) => ({
    mine: rosterEdition(setup.list),
    army: armyOfOtherEdition(setup),
  }))
  if (!army) return null
  return (
    <RequiredNote
      text={tr('Both lists must be the same edition. {army}: {theirs}. Your list: {mine}.', {
        army: army.name,
        theirs: tr(EDITION_NAMES[rosterEdition(army)]),
        mine: tr(EDITION_NAMES[mine]),
      })}
    />
  )
}

/** Whether the opponent's name field gets the focus, because the player was sent to this step to fill it in. */
export const FocusNameFieldContext = createContext(false)

/**
 * Used by both views. `right` is where the known army's view puts its clear button; the manual
 * view leaves it empty.
 */
function NameField({ right }: { right?: ReactNode }) {
  const change = useChangeSetup()
  const name = useSetup(({ choices }) => choices.opponentName)
  return (
    <TextField
      label={tr('Opponent Name')}
      placeholder={tr('Enter name')}
      value={name}
      onChangeText={(text) => change({ opponentName: cutText(text, NAME_MAX) })}
      autoFocus={use(FocusNameFieldContext)}
      returnKeyType="done"
      right={right}
    />
  )
}

function KnownArmy({ army }: { army: SharedArmy }) {
  const change = useChangeSetup()
  // A faction without a theme entry gives undefined, and the faction row then keeps its default
  // text colour.
  const colour = Factions[army.faction]?.accent
  const { unlink } = useLinkedSetup()
  // A linked opponent with a display name is shown read-only, since the name comes from their
  // side. In the other cases the name stays editable, even though the army is known.
  const linked = useSetup(({ choices }) => choices.linkedCode !== undefined)
  // Clearing has two halves: the room provider drops the link and the setup drops the opponent.
  // Removing only the army would leave the link in place.
  const clear = () => {
    unlink()
    change(({ choices }) => withoutOpponent(choices))
  }
  // Built once because it goes into whichever of the two name rows is drawn, so the army can be
  // cleared in both cases.
  const clearButton = <ClearButton army={army.name} onClear={clear} />
  return (
    <>
      {linked && army.displayName ? (
        <DataRow label={tr('Display Name')} value={army.displayName} right={clearButton} />
      ) : (
        <NameField right={clearButton} />
      )}
      <DataRow label={tr('Army')} value={army.name} />
      <DataRow
        label={tr('Faction')}
        value={tg(army.factionName)}
        valueColor={colour && accentOnPage(colour)}
      />
      <FriendArmyListNotes army={army} />
      <Details />
      <LegalityNote side="opponent" />
      <TheirArmy army={army} />
    </>
  )
}

function TheirArmy({ army }: { army: SharedArmy }) {
  const { opponent } = useSideColours()
  // A typed name wins over the army's display name, and the general word comes last. A field of
  // only spaces trims to an empty string and so falls through to the next source.
  const typed = useSetup(({ choices }) => choices.opponentName.trim())
  const playerName = typed || army.displayName || tr('Opponent')
  return <SharedArmySheetButton army={army} colours={opponent} playerName={playerName} />
}

/**
 * `wayToLists` comes from the section because choosing a list removes this whole view. A sheet
 * owned here would disappear with it before it had finished closing.
 */
function TypedOpponent({ wayToLists }: { wayToLists: PressHandlers }) {
  const { accent } = useSideColours().opponent
  // The keys of `SHEETS` are the only names this controller accepts, so a button can't ask for a
  // sheet that has no component.
  const sheet = useSheetController<keyof typeof SHEETS>()
  // Undefined until a known faction is chosen. That keeps the placeholder in the field and hides
  // the details block, whose choices belong to an army.
  const faction = useSetup(({ choices }) => Factions[choices.opponentFactionId])
  const { autoSync, open: openRoom } = useRoomSheet()
  // In a linked battle, the opponent's phone sends its army by itself, so Auto Sync isn't offered.
  const isLinkedBattle = useSetup(({ battle }) => battle?.roomCode !== undefined)
  // Shared by the two full-width buttons. `way` carries the press handlers, so one button can open
  // a sheet of this view and the other the sheet of the parent.
  const armyButton = (icon: IconName, title: string, way: PressHandlers) => (
    <AccentButton
      fullWidth
      variant="outline"
      accentColor={accent}
      left={<Icon name={icon} size={16} color={accent} />}
      title={title}
      {...way}
    />
  )
  return (
    <>
      <View style={BUTTON_ROW}>
        <AccentButton
          variant="outline"
          accentColor={accent}
          left={<Icon name="qr" size={16} color={accent} />}
          title={tr('Scan QR')}
          onPress={() => openRoom({ kind: 'scan', target: 'opponentArmy' })}
          style={HALF}
        />
        {!isLinkedBattle && (
          <AccentButton
            variant="outline"
            accentColor={accent}
            left={<Icon name="battle" size={16} color={accent} />}
            title={tr('Auto Sync')}
            onPress={autoSync}
            style={HALF}
          />
        )}
      </View>
      {armyButton('share', tr('Paste Their List'), sheet.way('paste'))}
      {armyButton('rosters', tr('Choose From My Lists'), wayToLists)}
      <FriendButton accent={accent} {...sheet.way('friend')} />
      <NameField />
      <Labelled label={tr('Faction')}>
        <FieldButton
          label={faction ? tg(faction.name) : tr('Select opponent faction')}
          accentColor={faction && accent}
          placeholder={!faction}
          {...sheet.way('faction')}
        />
      </Labelled>
      {faction && <Details />}
      <SheetHost of={sheet}>
        {(which, isOpen) => {
          // The capital letter is needed: JSX would treat a lower-case name as a built-in element
          // and not as this variable.
          const Sheet = SHEETS[which]
          return <Sheet visible={isOpen} onClose={sheet.close} />
        }}
      </SheetHost>
    </>
  )
}

/**
 * The edition is taken from the player's own list, as both armies have to be of the same edition.
 */
function PastedList({ visible, onClose }: SheetProps) {
  const change = useChangeSetup()
  const { name, edition } = useSetup(({ choices, list }) => ({
    name: choices.opponentName,
    edition: rosterEdition(list),
  }))
  // Mounted only while visible, so closing the sheet discards its local state and the next opening
  // starts afresh.
  return (
    visible && (
      <PasteListSheet
        playerName={name}
        edition={edition}
        onUse={(army) => change(({ choices }) => withOpponentArmy(choices, army))}
        onClose={onClose}
      />
    )
  )
}

/**
 * The friend sheet can hand over a name or an army, and each goes its own way into the setup. The
 * army uses the function form, so it builds on the choices as they are at that moment and not on
 * those of an earlier render.
 */
function FriendAsOpponent(props: SheetProps) {
  const change = useChangeSetup()
  return (
    <FriendSheet
      {...props}
      onName={(name) => change({ opponentName: name })}
      onList={(army, source) => change(({ choices }) => withArmySharedByFriend(choices, army, source))}
    />
  )
}

/**
 * Each entry must accept `SheetProps`, because the view renders whichever one is chosen with just
 * `visible` and `onClose`. A new sheet needs an entry here and a button that names its key.
 */
const SHEETS = { paste: PastedList, friend: FriendAsOpponent, faction: OpponentFactionPicker }

/** The opponent's detachments or Combat Patrol box, and whether their army is Battle Ready. */
function Details() {
  const { accent } = useSideColours().opponent
  const change = useChangeSetup()
  // A link decides who controls the Battle Ready mark. Unlinked, the player toggles it here.
  // Linked, it is read-only and appears only when true, so a linked army that isn't ready shows no
  // line at all.
  const { forPatrol, ready, linked } = useSetup((setup) => ({
    forPatrol: playedGameType(setup) === 'combat-patrol',
    ready: setup.choices.opponentBattleReady,
    linked: setup.choices.linkedCode !== undefined,
  }))
  return (
    <>
      {forPatrol ? <Box /> : <Detachments />}
      {!linked && (
        <BattleReadyRow on={ready} accent={accent} onToggle={() => change({ opponentBattleReady: !ready })} />
      )}
      {linked && ready && (
        <Text variant="label" tone="success">
          {tr('✓ Battle Ready')}
        </Text>
      )}
    </>
  )
}

function Box() {
  const { accent } = useSideColours().opponent
  const change = useChangeSetup()
  const { box, army } = useSetup((setup) => ({
    box: opponentPatrolBox(setup),
    army: setup.choices.opponentArmy,
  }))
  const boxes = useSetup(opponentPatrolBoxes)
  // A choice is offered only when there is one to make. With no army and three boxes the picker
  // appears; with one box, none, or a known army, the plain row shows the resolved box or the text
  // for none.
  if (!army && boxes.length > 1)
    return (
      <PatrolBoxPicker
        boxes={boxes}
        value={box?.id}
        accent={accent}
        onChange={(opponent) => change({ patrols: { opponent } })}
      />
    )
  return (
    <DataRow
      label={tr('Combat Patrol')}
      value={box && tg(box.name)}
      none={tr('No Combat Patrol for this army.')}
    />
  )
}

function Detachments() {
  const { accent } = useSideColours().opponent
  const picker = useSheetController<'detachments' | 'disposition'>()
  // The disposition field depends on the setup offering at least one choice, so it can appear or
  // vanish as other details change. Detachment names are stored untranslated and translated for
  // display: "A" and "B" become "A · B", and an empty list falls back to the prompt.
  const { names, disposition, offersDisposition } = useSetup((setup) => ({
    names: setup.choices.opponentDetachments,
    disposition: setup.choices.opponentDisposition,
    offersDisposition: opponentDispositionChoices(setup).length > 0,
  }))
  return (
    <>
      <Labelled label={tr('Detachment(s)')}>
        <FieldButton
          label={names.map((name) => tg(name)).join(' · ') || tr('Select detachment(s)')}
          accentColor={names.length ? accent : undefined}
          placeholder={!names.length}
          {...picker.way('detachments')}
        />
      </Labelled>
      {offersDisposition && (
        <Labelled label={tr('Disposition')}>
          <FieldButton
            label={disposition ? tg(disposition) : tr('Select disposition')}
            accentColor={disposition ? accent : undefined}
            placeholder={!disposition}
            {...picker.way('disposition')}
          />
        </Labelled>
      )}
      <SheetHost of={picker}>
        {(which, isOpen) => {
          // One controller serves both pickers, so at most one of them is shown. A third kind
          // would need its own branch, as anything other than "detachments" opens the disposition
          // picker.
          const Picker = which === 'detachments' ? OpponentDetachmentPicker : OpponentDispositionPicker
          return <Picker visible={isOpen} onClose={picker.close} />
        }}
      </SheetHost>
    </>
  )
}
