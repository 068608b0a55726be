/*
 * Samples of the parts that mainly display something: text, icons, buttons, tags, dice costs,
 * panels, cards, search and attachment pickers. Most are plain functions of fixed props; the last
 * three keep a little state, because a selection or typed text has to come back to them as a prop.
 * Texts and icons are listed from the theme and icon tables themselves, so a new entry there
 * appears without a change here.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { Factions } from '@/theme/factionThemes'
import { Palette, Spacing, type TextVariant, Type } from '@/theme/tokens'
import {
  AccentButton,
  AttachPicker,
  DiceCost,
  FactionBanner,
  FactionCard,
  Icon,
  MatchHint,
  Panel,
  SearchField,
  SortToggle,
  Tag,
  Text,
} from '@/ui'
import { type IconName, Icons as PICTURES } from '@/ui/icons'
import { PanelRow } from '@/ui/Panel'

const row = { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 } as const
const nothing = () => {}

/**
 * `Object.keys` is typed as string[], hence the cast to the variant names. The tones are listed by
 * hand, so a new one must be added here to be seen. The last text is longer than its line may hold
 * on a narrow screen; it may shrink to 0.6 of its size.
 */
export const TextSamples = () => (
  <Panel title="Type scale">
    {(Object.keys(Type) as TextVariant[]).map((variant) => (
      <Text key={variant} variant={variant}>{`${variant}: 12 Intercessor-Sergeants`}</Text>
    ))}
    {(['secondary', 'muted', 'accent', 'success', 'warning', 'danger'] as const).map((tone) => (
      <Text key={tone} tone={tone}>
        {tone}
      </Text>
    ))}
    <Text variant="title" numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.6}>
      A title that shrinks until it fits its one line
    </Text>
  </Panel>
)

/**
 * The icon table is imported as `PICTURES` because this component already bears the name `Icons`.
 * Drawing the whole table makes a missing or broken picture visible.
 */
export const Icons = () => (
  <View style={row}>
    {(Object.keys(PICTURES) as IconName[]).map((name) => (
      <Icon key={name} name={name} size={24} />
    ))}
  </View>
)

/**
 * Crosses three variants with four conditions: normal, small, disabled and recoloured, which makes
 * twelve buttons. The full-width one stands outside the wrapping rows, where it has the whole line
 * to fill.
 */
export const ButtonSamples = () => (
  <View style={{ gap: Spacing.two }}>
    {(['solid', 'outline', 'ghost'] as const).map((variant) => (
      <View key={variant} style={row}>
        <AccentButton title={variant} variant={variant} onPress={nothing} />
        <AccentButton title="Small" size="sm" variant={variant} onPress={nothing} />
        <AccentButton title="Off" variant={variant} disabled />
        <AccentButton title="Danger" variant={variant} accentColor={Palette.danger} onPress={nothing} />
      </View>
    ))}
    <AccentButton title="Add a unit" variant="outline" fullWidth left={<Icon name="plus" size={16} />} />
  </View>
)

/**
 * Varies one or two flags at a time, so that the effect of `accent`, `small` and `info` can be
 * told apart.
 */
export const TagSamples = () => (
  <View style={row}>
    <Tag label="Used" />
    <Tag label="Accent" accent />
    <Tag label="Small" small />
    <Tag label="Detachment" info accent />
    <Tag label="Beside a name" small />
  </View>
)

/**
 * The costs differ in letter case, in wording and in having one or two alternatives, and '2 CP'
 * names no dice at all, to show how `DiceCost` treats each form.
 */
export const DiceCostSamples = () => (
  <View style={{ gap: Spacing.two }}>
    <DiceCost cost="double 5+ or a triple 2+" />
    <DiceCost cost="Any Double" color={Palette.success} />
    <DiceCost cost="Quadruple 1" />
    <DiceCost cost="2 CP" />
  </View>
)

/**
 * The panel drawn row by row sits with its rows in a View of its own that sets no gap. Placed
 * directly in the fragment, the head and the rows would be pulled apart by the gap of the section
 * around them. `openBelow` marks the head as continued, and `last` marks the row that ends the
 * panel.
 */
export const PanelSamples = () => (
  <>
    <Panel title="Accented" accent headerRight="3 units">
      <Text>Content</Text>
    </Panel>
    <Panel title="Folds away" collapsible collapsedSummary={<Text tone="muted">Two units</Text>}>
      <Text>Shown while open</Text>
    </Panel>
    <Panel title="Leads on" titleIcon="shield" elevated onPress={nothing} headerRight={12} />
    <View>
      <Panel accent openBelow title="Drawn row by row" />
      <PanelRow accent>
        <Text>The first row</Text>
      </PanelRow>
      <PanelRow accent last>
        <Text>The last row</Text>
      </PanelRow>
    </View>
    <Panel>
      <Text>No header</Text>
    </Panel>
  </>
)

export function CardSamples() {
  // Holds one id, so at most one card is selected; it starts with 'orks'. Dimming is tied to
  // 'tyranids' alone and is independent of the selection, so pressing that card shows both looks
  // at once.
  const [chosen, setChosen] = useState('orks')
  return (
    <>
      <FactionBanner title="Space Marines" overline="Battle sheets" subtitle="24 units" />
      <View style={row}>
        {['space-marines', 'orks', 'necrons', 'tyranids'].map((id) => {
          // A lookup by string may find nothing, and the `&&` below then skips that card instead
          // of passing undefined on.
          const faction = Factions[id]
          return (
            faction && (
              <FactionCard
                key={id}
                faction={faction}
                selected={id === chosen}
                dimmed={id === 'tyranids'}
                onPress={() => setChosen(id)}
              />
            )
          )
        })}
      </View>
    </>
  )
}

export function SearchSamples() {
  // Feeds only the field. The count in its hint and the match line are fixed texts, so typing
  // doesn't filter anything.
  const [query, setQuery] = useState('')
  return (
    <>
      <SearchField
        value={query}
        onChangeText={setQuery}
        placeholder="Search units, keywords and weapons"
        hint="Showing 3 of 24"
      />
      <MatchHint hint="Keyword: Terminator" />
      <SortToggle withPoints />
    </>
  )
}

export function AttachmentSamples() {
  // Starts on the uid of the first option, so the picker opens with a unit attached. The type
  // admits undefined, the state of being attached to none, which goes with `allowSolo`.
  const [attached, setAttached] = useState<string | undefined>('squad')
  // Starts with nothing attached. This picker has an empty `options` and only `fullNames`, the
  // case in which there is no unit left to choose.
  const [support, setSupport] = useState<string>()
  return (
    <>
      <AttachPicker
        label="Attach to Unit"
        options={[
          {
            uid: 'squad',
            name: 'Intercessor Squad',
            upgrade: 'Veterans',
            weapons: ['5 bolt rifles', 'Power fist'],
          },
          { uid: 'guard', name: 'Bladeguard Veteran Squad' },
        ]}
        attachedUid={attached}
        allowSolo
        refused={[{ uid: 'full', name: 'Hellblaster Squad', why: 'Already holds a Leader and a Support' }]}
        onChange={setAttached}
      />
      <AttachPicker
        label="Attach to Unit · required"
        options={[]}
        fullNames={['Intercessor Squad', 'Hellblaster Squad']}
        attachedUid={support}
        support
        onChange={setSupport}
      />
    </>
  )
}
