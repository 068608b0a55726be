/*
 * Samples of the controls for crusade records: steppers that can be locked together, and a sheet
 * with a form. The sheet edits a draft kept in the component, and only saving copies a value from
 * it to the figures on the page. So the figures stay still while the form changes.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { Spacing } from '@/theme/tokens'
import {
  AccentButton,
  CrusadeSheet,
  D6Picker,
  Field,
  Figure,
  ModelStepper,
  Pill,
  StepperLock,
  Text,
} from '@/ui'
import { Labelled } from '@/ui/Labelled'

const row = { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.two } as const

export function ModelStepperSamples() {
  // Shared by both steppers, so a step on one shows on the other. Only the small one is given a
  // `max`, 20.
  const [count, setCount] = useState(5)
  // Reaches the steppers through `StepperLock` around them, not through a prop on each. The pill
  // flips it and shows its state.
  const [locked, setLocked] = useState(false)
  return (
    <StepperLock value={locked}>
      <View style={row}>
        <ModelStepper value={count} onChange={setCount} />
        <ModelStepper small value={count} max={20} accentColor="#37C6E8" onChange={setCount} />
        <Pill label="Locked" on={locked} onPress={() => setLocked(!locked)} />
      </View>
    </StepperLock>
  )
}

export function CrusadeSheetSamples() {
  const [open, setOpen] = useState(false)
  // The number on the page, apart from `draft.kills` in the sheet: the two differ from the first
  // edit until Save.
  const [saved, setSaved] = useState(0)
  // Lives outside the sheet's content, so closing without saving keeps what was entered, and
  // reopening shows it again.
  const [draft, setDraft] = useState({ kills: 0, roll: 0, name: '', moment: 'Command' })
  // Merges only the given fields into the latest draft: `{ kills: 2 }` leaves roll, name and
  // moment as they were. The updater form keeps two changes in one event from overwriting each
  // other.
  const change = (fields: Partial<typeof draft>) => setDraft((now) => ({ ...now, ...fields }))
  // Copies the kills alone; roll, name and moment have no figure on the page. The draft is not
  // reset, so it matches the saved number afterwards.
  const save = () => {
    setSaved(draft.kills)
    setOpen(false)
  }
  // The pills act as a single choice by comparing each label with `draft.moment`; 'Movement' is
  // disabled, so it can't become the choice by a press. Name and Notes are bound to the same
  // field, so text typed in one appears in the other.
  return (
    <>
      <View style={row}>
        <Figure label="Kills" value={saved} tone="accent" />
        <Figure label="Battles" value={3} />
        <Figure label="Scars" value={1} tone="danger" />
      </View>
      <AccentButton title="Open crusade sheet" onPress={() => setOpen(true)} />
      <CrusadeSheet
        visible={open}
        onClose={() => setOpen(false)}
        eyebrow="CRUSADE"
        title="Correct the Numbers"
        chip="Veteran"
        caption="For a battle settled away from the app."
        primary={{ title: 'Save', onPress: save }}
        footer={<Text variant="caption">The rank follows the XP.</Text>}
        testID="crusade-sheet"
      >
        <Labelled tone="muted" label="Kills">
          <ModelStepper
            small
            accessibilityLabel="Kills"
            value={draft.kills}
            onChange={(kills) => change({ kills })}
          />
        </Labelled>
        <Labelled tone="muted" label="Out of Action">
          <D6Picker label="Out of Action" value={draft.roll} onChange={(roll) => change({ roll })} />
        </Labelled>
        <Labelled tone="muted" label="Reminders">
          <View style={row}>
            {['Command', 'Movement', 'Shooting'].map((moment) => (
              <Pill
                key={moment}
                label={moment}
                sub={moment === 'Shooting' ? 'Yours alone' : undefined}
                disabled={moment === 'Movement'}
                on={moment === draft.moment}
                onPress={() => change({ moment })}
              />
            ))}
          </View>
        </Labelled>
        <Field
          label="Name"
          placeholder="Its name"
          value={draft.name}
          onChangeText={(name) => change({ name })}
        />
        <Field
          multiline
          label="Notes"
          placeholder="What happened?"
          value={draft.name}
          onChangeText={(name) => change({ name })}
        />
      </CrusadeSheet>
    </>
  )
}
