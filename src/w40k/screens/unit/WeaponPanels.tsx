/*
 * Shows a unit's ranged and melee weapons in two collapsible panels, grouped by the members that
 * carry them. `WeaponPanel` picks the armed members and places the notes on granted keywords, and
 * `Weapons` turns one member's profiles into cards. Members are addressed by their index in
 * `view.members`, which links a group to its losses and its destroyed state. The counts on the
 * cards fall as models are lost in battle.
 */
import { useMemo } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { cleanWeaponName } from '@/i18n/naming'
import { tr } from '@/i18n/tr'
import { isCompact } from '@/theme/appearance'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { type HoldHandlers, Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { weaponsLeft } from '@/w40k/battle/rules/modelLosses'
import type { WeaponKind, WeaponProfile } from '@/w40k/data/records'
import { grantNotePlacement } from '@/w40k/datasheets/derived/grantNotes'
import type { WeaponKeywordGrant } from '@/w40k/lists/stats/attachedUnitRecords'
import { useDatasheetFolds } from '../shared/sheetPrefs'
import { Faded, useDestroyedMembers } from './destroyedMembers'
import { useModelsLeft } from './MemberLosses'
import type { SectionProps } from './sheet'
import { memberName, type ShownDatasheet } from './sheet'
import { WeaponCard, WeaponLabelStrip } from './WeaponCard'

export function WeaponPanels({ sheet, hold }: SectionProps) {
  return (
    <View style={styles.panels}>
      <WeaponPanel kind="ranged" sheet={sheet} hold={hold} />
      <WeaponPanel kind="melee" sheet={sheet} hold={hold} />
    </View>
  )
}

interface WeaponPanelProps {
  kind: WeaponKind
  sheet: ShownDatasheet
  hold: HoldHandlers
}

/** The weapons of one kind. If the player collapses them, that applies to every datasheet. */
function WeaponPanel({ kind, sheet, hold }: WeaponPanelProps) {
  const { view } = sheet
  const isDestroyed = useDestroyedMembers(sheet)
  // The folds are stored by weapon kind, so collapsing the ranged panel leaves the melee one as it
  // is.
  const [folds, setFolds] = useDatasheetFolds()
  const armed = view.members.filter(({ state }) => state[kind].length > 0)
  // A unit with no weapon of this kind gets no panel at all, not an empty one.
  if (!armed.length) return null
  // `under` is looked up with the member objects from `armed`, so the same objects must be used
  // when rendering. Notes in `foot` appear once, below all members.
  const { foot, under } = grantNotePlacement(view.grantedKeywords, armed, kind)
  // The names are cleaned and translated first and made unique in the summary afterwards, so
  // profiles whose names become equal are listed once.
  const names = armed.flatMap(({ state }) => state[kind].map(({ name }) => tg(cleanWeaponName(name))))
  return (
    <Panel
      title={kind === 'ranged' ? tr('Ranged Weapons') : tr('Melee Weapons')}
      titleIcon={kind}
      hold={hold}
      collapsible
      collapsed={folds[kind] ?? false}
      onCollapsedChange={(folded) => setFolds((before) => ({ ...before, [kind]: folded }))}
      collapsedSummary={
        <Text variant="caption" tone="secondary" numberOfLines={2}>
          {[...new Set(names)].join(' · ')}
        </Text>
      }
    >
      {armed.map((member, place) => {
        // The index must come from the full list, not from `armed`. If the first of two members
        // has no ranged weapon, the second has `place` 0 but `at` 1, and `place` would look up the
        // wrong member's losses.
        const at = view.members.indexOf(member)
        return (
          <View key={member.ru?.uid ?? at} style={place > 0 && styles.next}>
            <Faded when={isDestroyed(at)}>
              {view.family && <MemberHead name={memberName(member)} />}
              <Weapons kind={kind} sheet={sheet} at={at} />
              <GrantNotes grants={under.get(member)} />
            </Faded>
          </View>
        )
      })}
      <GrantNotes grants={foot} />
    </Panel>
  )
}

function MemberHead({ name }: { name: string }) {
  const { accent } = useFactionTheme().faction
  return (
    <View style={styles.member}>
      <View style={[styles.tick, { backgroundColor: accent }]} />
      <Text variant="label" tone="secondary">
        {name.toUpperCase()}
      </Text>
    </View>
  )
}

function Weapons({ kind, sheet, at: member }: { kind: WeaponKind; sheet: ShownDatasheet; at: number }) {
  // The index was found in this very array, so the entry exists.
  const { state } = sheet.view.members[member]!
  const now = useModelsLeft(sheet, member)
  const compact = isCompact()
  const counted = kind === 'ranged' ? state.rangedCount : state.meleeCount
  // Buffs are worked out again only when the member's state or the kind changes. Keeping the same
  // `buffed` objects also lets the memoised `WeaponCard` skip renders.
  const cards = useMemo(
    () => state[kind].map((weapon) => ({ weapon, buffed: state.buffWeapon(weapon) })),
    [state, kind],
  )
  // Gives the number for the card's badge, or undefined for a weapon whose name isn't counted, in
  // which case the card shows none. With 5 of 5 models left the badge's number stands; with 3 of 5
  // left, `weaponsLeft` works it out from the loadouts and the current rows. Without data on
  // losses the full number stands too.
  const carried = (weapon: WeaponProfile) => {
    const copies = counted.has(weapon.name) ? state.badge(weapon) : undefined
    return copies !== undefined && now && now.left < now.total
      ? weaponsLeft(copies, weapon.name, state.modelLoadouts, now.rows)
      : copies
  }
  return (
    <>
      {compact && <WeaponLabelStrip kind={kind} />}
      {cards.map(({ weapon, buffed }, at) => (
        <WeaponCard
          key={`${weapon.name} ${at}`}
          buffed={buffed}
          first={at === 0}
          count={carried(weapon)}
          compact={compact}
        />
      ))}
    </>
  )
}

/** Notes on the keywords that rules outside the datasheet give its weapons. */
function GrantNotes({ grants = [] }: { grants?: readonly WeaponKeywordGrant[] }) {
  // The default covers members without an entry in `under`, for whom the lookup gives undefined;
  // nothing is rendered then. Keyword and source form the key, so one keyword from two rules makes
  // two notes.
  return grants.map(({ keyword, source, from }) => (
    <View key={`${keyword} ${source}`} style={styles.note}>
      <Text variant="label" tone="accent">
        {`[${tg(keyword).toUpperCase()}]`}
      </Text>
      <Text variant="caption" tone="muted" numberOfLines={2} style={styles.origin}>
        {[source, from].map(tg).join(' · ')}
      </Text>
    </View>
  ))
}

const styles = themedSheet(() => ({
  panels: { gap: Spacing.two },
  next: { marginTop: Spacing.four },
  member: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, marginBottom: Spacing.two },
  tick: { width: 14, height: 3, borderRadius: 2 },
  note: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.two, marginTop: Spacing.two + 2 },
  origin: { flex: 1 },
}))
