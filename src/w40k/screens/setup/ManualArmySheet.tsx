/*
 * Takes down an army by hand, on a form with two further pages for the faction and the
 * detachments. Sheet owns the whole entry and the current page. The pages keep no state of their
 * own: they get the entry, a function that merges changed fields into it and one that switches
 * pages. Nothing reaches the caller until Save, which builds a shared army for the edition in play
 * and then closes the sheet. The faction has to come first, since both Save and the detachments
 * depend on it.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { FactionList, Factions } from '@/theme/factionThemes'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { BottomSheet } from '@/ui/BottomSheet'
import { Chip } from '@/ui/Chip'
import { choiceListStyle } from '@/ui/ChoiceRow'
import { FieldButton } from '@/ui/FieldButton'
import { Labelled } from '@/ui/Labelled'
import { Overlay } from '@/ui/Overlay'
import { PickerRow } from '@/ui/PickerSheet'
import { SheetHeader } from '@/ui/SheetHeader'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { TextField } from '@/ui/TextField'
import { armyFromManualEntry, type ManualArmyEntry, manualEntryOf } from '@/w40k/battle/setup/manualArmyEntry'
import { withDetachmentToggled } from '@/w40k/battle/setup/opponent'
import { playRulesOfSetup } from '@/w40k/battle/setup/setup'
import { DISPOSITIONS } from '@/w40k/data/missions'
import { getFactionData } from '@/w40k/data/registry'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { PlayRules } from '@/w40k/lists/editions/records'
import { offeredDetachments } from '@/w40k/lists/formats/patrols'
import { useSetup } from './SetupProvider'

/**
 * Form applies these limits on each edit of the two text fields.
 */
const PLAYER_NAME_MAX = 40
const ARMY_NAME_MAX = 60

interface ManualArmySheetProps {
  visible: boolean
  title: string
  /** The army to edit. */
  army?: SharedArmy
  /** Initial value of the name, if the player is already known. */
  playerName?: string
  onSave: (army: SharedArmy) => void
  onClose: () => void
}

/** Form for entering an army whose list isn't available. */
export const ManualArmySheet = ({ visible, ...sheet }: ManualArmySheetProps) => (
  <Overlay visible={visible} onRequestClose={sheet.onClose}>
    <Sheet {...sheet} />
  </Overlay>
)

/**
 * The sheet opens on "form", and the other two pages lead back to it: "faction" as soon as one is
 * tapped, "detachments" through its Done button.
 */
type Page = 'form' | 'faction' | 'detachments'

interface PageProps {
  /** Rules of the edition and game type chosen for the battle. */
  play: PlayRules
  typed: ManualArmyEntry
  /**
   * Merges the given fields into the entry; the others keep their values.
   */
  change: (fields: Partial<ManualArmyEntry>) => void
  show: (page: Page) => void
}

function Sheet({ title, army, playerName, onSave, onClose }: Omit<ManualArmySheetProps, 'visible'>) {
  const play = useSetup(playRulesOfSetup)
  const [page, show] = useState<Page>('form')
  // The function runs on the first render only, so a later change of `army` or `playerName`
  // doesn't overwrite what was typed. A given name is spread last and beats the one from the army.
  // An empty name adds nothing: with "" the name from the army stays.
  const [typed, setTyped] = useState(() => ({ ...manualEntryOf(army), ...(playerName && { playerName }) }))
  // The updater form works on the latest entry, so two changes made before the next render both
  // count.
  const change = (fields: Partial<ManualArmyEntry>) => setTyped((now) => ({ ...now, ...fields }))
  const titles = { form: title, faction: tr('Faction'), detachments: tr('Detachment(s)') }
  // Each page is its own component, so switching pages unmounts the previous one. What was typed
  // survives because it lives in the state of Sheet.
  const Fields = { form: Form, faction: FactionPage, detachments: DetachmentPage }[page]
  // Runs only with a faction chosen, because the button is disabled without one. The names,
  // detachments and disposition may still be empty.
  const save = () => {
    onSave(armyFromManualEntry(typed, play.edition))
    onClose()
  }
  return (
    <BottomSheet onClose={onClose} testID="typed-army">
      <SheetHeader eyebrow={tr('BY HAND')} title={titles[page]} />
      <SheetScrollView contentContainerStyle={choiceListStyle} keyboardShouldPersistTaps="handled">
        <Fields play={play} typed={typed} change={change} show={show} />
      </SheetScrollView>
      {page === 'form' && (
        <AccentButton fullWidth title={tr('Save')} disabled={!typed.faction} onPress={save} />
      )}
      {page === 'detachments' && <AccentButton fullWidth title={tr('Done')} onPress={() => show('form')} />}
    </BottomSheet>
  )
}

/**
 * The detachment button ignores presses until a faction is picked, because DetachmentPage looks up
 * its choices by faction. The dispositions show only if the rules in play use mission cards.
 * Tapping the chosen one again stores "", which clears it.
 */
function Form({ play, typed, change, show }: PageProps) {
  const { faction, detachments, disposition } = typed
  return (
    <>
      <TextField
        label={tr('PLAYER NAME')}
        placeholder={tr('Their name')}
        value={typed.playerName}
        onChangeText={(text) => change({ playerName: cutText(text, PLAYER_NAME_MAX) })}
      />
      <TextField
        label={tr('ARMY NAME (OPTIONAL)')}
        placeholder={tr("Their list's name")}
        value={typed.armyName}
        onChangeText={(text) => change({ armyName: cutText(text, ARMY_NAME_MAX) })}
      />
      <FieldButton
        label={faction ? tg(Factions[faction]?.name ?? faction) : tr('Pick a faction')}
        placeholder={!faction}
        onPress={() => show('faction')}
      />
      <FieldButton
        label={detachments.map((name) => tg(name)).join(' · ') || tr('Pick detachment(s)')}
        placeholder={!detachments.length}
        onPress={() => faction && show('detachments')}
      />
      {play.missionCards && (
        <Labelled label={tr('DISPOSITION')}>
          <View style={styles.chips}>
            {DISPOSITIONS.map((name) => (
              <Chip
                key={name}
                small
                label={tg(name)}
                on={name === disposition}
                onPress={() => change({ disposition: name === disposition ? '' : name })}
              />
            ))}
          </View>
        </Labelled>
      )}
    </>
  )
}

const FactionPage = ({ typed, change, show }: PageProps) =>
  FactionList.map(({ id, name, accent }) => (
    <PickerRow
      key={id}
      label={tg(name)}
      colour={accent}
      chosen={id === typed.faction}
      onPress={() => {
        // Detachments belong to a faction, so picking one empties them; otherwise the entry could
        // hold detachments of another faction. This also happens if the current faction is tapped
        // again.
        change({ faction: id, detachments: [] })
        show('form')
      }}
    />
  ))

/** This page stays open, so that several detachments can be picked. */
function DetachmentPage({ play, typed: { faction, detachments }, change }: PageProps) {
  // The choices depend on the edition as well as the faction, so the same faction can offer other
  // detachments in another edition.
  return offeredDetachments(getFactionData(play.edition, faction), {}).map(({ name }) => {
    // Picks are stored and compared by the name in the data. `tg` is applied to the label only;
    // comparing translated names would break the match in other languages.
    const chosen = detachments.includes(name)
    return (
      <PickerRow
        key={name}
        label={tg(name)}
        colour={chosen ? Factions[faction]?.accent : undefined}
        chosen={chosen}
        onPress={() => change({ detachments: withDetachmentToggled(detachments, name, play.detachments) })}
      />
    )
  })
}

const styles = themedSheet(() => ({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
