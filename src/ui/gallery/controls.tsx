/*
 * Samples of the small controls: choices, switches, steppers, buttons, fields, empty states, a
 * dialog and parts of the home page. Where several controls express the same kind of value, they
 * share one state, so using one moves the others and their looks can be compared in the same
 * condition. Controls that are only there to be seen get the empty handler `nothing`. No state
 * passes from one sample to another.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { Palette, Spacing } from '@/theme/tokens'
import { AccentButton, FactionBanner, Panel, SheetHeader, Text } from '@/ui'
import { BannerButton } from '@/ui/BannerButton'
import { CheckboxRow } from '@/ui/CheckboxRow'
import { Chip } from '@/ui/Chip'
import { ChoiceBox } from '@/ui/ChoiceBox'
import { Dialog } from '@/ui/Dialog'
import { DialogButtons } from '@/ui/DialogButtons'
import { EmptyState } from '@/ui/EmptyState'
import { HeaderAction } from '@/ui/HeaderAction'
import { HQBrandRow } from '@/ui/home/HQBrandRow'
import { QuickAction } from '@/ui/home/QuickAction'
import { SystemCard } from '@/ui/home/SystemCard'
import { IconButton } from '@/ui/IconButton'
import { Labelled } from '@/ui/Labelled'
import { LinkButton } from '@/ui/LinkButton'
import { Notice } from '@/ui/Notice'
import { OptionRowBody } from '@/ui/OptionRowBody'
import { Segments } from '@/ui/Segments'
import { Stepper } from '@/ui/Stepper'
import { SwitchRow } from '@/ui/SwitchRow'
import { TextField } from '@/ui/TextField'
import { Tick } from '@/ui/Tick'
import { ToggleBox } from '@/ui/ToggleBox'

/**
 * `as const` keeps 'row' and 'wrap' as literal types; widened to string, they would not fit React
 * Native's style types.
 */
const row = { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 } as const
/**
 * Gives a control a press handler without an effect, so that it is drawn as one that can be
 * pressed.
 */
const nothing = () => {}

export function ChoiceSamples() {
  // One value drives the chips, the segments, the boxes and the settings. Choosing 'With an icon'
  // leaves the other three groups with nothing selected, because that label is only among the
  // chips.
  const [chosen, setChosen] = useState('Disruption')
  // The two switch chips show opposite sides of this flag, so a press on either flips both: 'Fits'
  // starts on and 'Infantry' off.
  const [fits, setFits] = useState(true)
  // Returns the pair of props that a chip and a box have in common, ready to be spread. With
  // 'Disruption' chosen, `choice('Disruption')` has `on` true and `choice('Reconnaissance')` has
  // it false.
  const choice = (label: string) => ({ on: label === chosen, onPress: () => setChosen(label) })
  return (
    <>
      <Labelled label="Chips">
        <View style={row}>
          {['Disruption', 'Reconnaissance'].map((label) => (
            <Chip key={label} label={label} {...choice(label)} />
          ))}
          <Chip icon="laurel" label="With an icon" {...choice('With an icon')} />
        </View>
        <View style={row}>
          <Chip small role="switch" label="Fits" on={fits} onPress={() => setFits(!fits)} />
          <Chip small role="switch" label="Infantry" on={!fits} onPress={() => setFits(!fits)} />
          <Chip small label="Leads on ›" on={false} ink={Palette.warning} onPress={nothing} />
        </View>
      </Labelled>
      <Labelled label="Side by side">
        <Segments
          options={['Disruption', 'Reconnaissance'].map((value) => ({ value, label: value }))}
          value={chosen}
          onChange={setChosen}
        />
      </Labelled>
      <Labelled label="Boxes" tone="danger">
        {['Disruption', 'Reconnaissance'].map((label) => (
          <ChoiceBox key={label} role="radio" {...choice(label)}>
            <Text variant="subheading">{label}</Text>
            <Text variant="caption">A choice that explains itself</Text>
          </ChoiceBox>
        ))}
      </Labelled>
      <Labelled label="Settings" tone="muted">
        {['Disruption', 'Reconnaissance'].map((label) => (
          <OptionRowBody
            key={label}
            label={label}
            sub="What it means"
            swatch={Palette.success}
            selected={label === chosen}
            onPress={() => setChosen(label)}
          />
        ))}
      </Labelled>
    </>
  )
}

export function SwitchSamples() {
  const [on, setOn] = useState(true)
  // For the controls that only report a press. `SwitchRow` hands over the new value itself and so
  // takes `setOn` directly.
  const toggle = () => setOn(!on)
  // The row's caption and the first box's label follow `on` as well, so both wordings can be seen.
  // The disabled box stays outside the shared state, and the last tick shows the inverse, so a
  // ticked and an unticked one are in view together.
  return (
    <>
      <SwitchRow
        icon="lock"
        title="Lock Layout"
        caption={on ? 'All stays where it is.' : 'Hold a panel to move it.'}
        value={on}
        onChange={setOn}
      />
      <CheckboxRow on={on} onToggle={toggle} label="New lists become active" />
      <ToggleBox icon="star" label={on ? 'Warlord' : 'Set as Warlord'} on={on} onPress={toggle} />
      <ToggleBox icon="star" label="Can’t be your Warlord" disabled onPress={nothing} />
      <View style={row}>
        <Tick on={on} />
        <Tick round on={on} />
        <Tick on={!on} colour={Palette.danger} />
      </View>
    </>
  )
}

export function StepperSamples() {
  const [count, setCount] = useState(1)
  // Both steppers spread the same props, so they count together. The count starts at 1 between 0
  // and 3: one step down or two steps up reach an end, where the look of the limit can be checked.
  const steps = { value: count, min: 0, max: 3, onChange: setCount }
  return (
    <View style={row}>
      <Stepper {...steps} name="models" />
      <Stepper {...steps} small name="weapons" />
    </View>
  )
}

/**
 * Needs no state, since nothing here changes when pressed. The icon buttons sit inside a Panel,
 * and the header actions in its `headerRight`, to be seen in their usual surroundings. For the
 * link buttons, `gap: 24` comes after the spread of `row` and so replaces its 8.
 */
export const SmallButtonSamples = () => (
  <>
    <FactionBanner
      compact
      showBack={false}
      title="Da Green Wave"
      right={<BannerButton icon="palette" label="List Colour" onArt={false} onPress={nothing} />}
    />
    <Panel
      accent
      headerRight={
        <View style={row}>
          <HeaderAction icon="undo" accessibilityLabel="Undo" disabled onPress={nothing} />
          <HeaderAction icon="copy" title="COPY" accessibilityLabel="Duplicate list" onPress={nothing} />
        </View>
      }
    >
      <View style={row}>
        <IconButton icon="copy" label="Duplicate Boyz" dim onPress={nothing} />
        <IconButton icon="trash" label="Remove Boyz" danger onPress={nothing} />
      </View>
    </Panel>
    <View style={{ ...row, gap: 24 }}>
      <LinkButton label="Forgot password?" onPress={nothing} />
      <LinkButton label="Resend code" disabled onPress={nothing} />
      <LinkButton quiet label="Sign out instead" onPress={nothing} />
      <LinkButton small label="+ Add unit" onPress={nothing} />
      <LinkButton faint label="⚑ Report Name" onPress={nothing} />
    </View>
  </>
)

export function FieldSamples() {
  // The field is controlled: without `onChangeText` writing back, the typed text would not stay.
  // The notices below are fixed and don't react to the name.
  const [name, setName] = useState('')
  return (
    <>
      <TextField label="Username" placeholder="iron_marshal" value={name} onChangeText={setName} />
      <Notice text="Profile saved." tone="success" />
      <Notice text="That name is taken." tone="danger" />
    </>
  )
}

/**
 * The two forms side by side: plain words, and an accented one whose child is the button that
 * leads on.
 */
export const EmptyStateSamples = () => (
  <>
    <EmptyState title="No matches" text="No units match “grot”." />
    <EmptyState accent title="No active force" text="Star a list to see its datasheets here.">
      <AccentButton fullWidth title="My Lists" onPress={nothing} />
    </EmptyState>
  </>
)

export function DialogSamples() {
  const [open, setOpen] = useState(false)
  // Dismissing, saving and cancelling all end here, so saving does nothing but close. The name
  // field is given a `defaultValue` only, so this component never learns what was typed.
  const close = () => setOpen(false)
  return (
    <>
      <AccentButton title="Open dialog" onPress={() => setOpen(true)} />
      <Dialog visible={open} onClose={close}>
        <SheetHeader eyebrow="LIST" title="Rename List" icon="edit" />
        <TextField label="Name" defaultValue="Da Green Wave" />
        <DialogButtons title="Save" onPress={close} onCancel={close} />
      </Dialog>
    </>
  )
}

/**
 * Fixed props stand in for live data: the brand row is drawn signed out and at full width, and the
 * card's tints are written out instead of coming from a theme. The action gets an explicit width
 * because it sits in a wrapping row.
 */
export const HomeSamples = () => (
  <>
    <HQBrandRow accent={Palette.success} isNarrow={false} signedIn={false} />
    <SystemCard
      title="A game system"
      sub="In use"
      tint="#2F6FA8"
      tintBright="#6FB7F0"
      chip="ACTIVE"
      chipDot
    />
    <View style={{ ...row, gap: Spacing.two }}>
      <QuickAction
        title="Browse Forces"
        sub="24 factions"
        icon="forces"
        accent={Palette.success}
        width={170}
        onPress={nothing}
      />
    </View>
  </>
)
