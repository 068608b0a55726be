/*
 * Draws the characteristics of each member of the unit, with its losses and a button for photos.
 * The member's index is handed down from ProfilePanel, because destroyed marks and model counts
 * are looked up by it. BlocksInPlay turns the losses in the battle into a number for each stat
 * block. StatBlocks then draws the blocks and needs no battle: without those numbers it shows the
 * full counts.
 */
import { useMemo } from 'react'
import { StyleSheet, View } from 'react-native'
import { tg, tgModel } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { AddPhotoButton } from '@/photos/buttons'
import { copiesInList } from '@/photos/listPhotos'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { modelsLeftByStatBlock } from '@/w40k/battle/rules/modelLosses'
import { modelLabel } from '@/w40k/datasheets/derived/options/wording'
import type { UnitViewMember } from '@/w40k/datasheets/derived/records'
import { BaseSize, StatLine } from '@/w40k/datasheets/StatLine'
import { groupModelInstances, modelInstances } from '@/w40k/lists/loadout/instances'
import { attachRoleLabel } from '@/w40k/lists/rules/attachment/attachment'
import { profileInvuln } from '@/w40k/lists/stats/modelSaves'
import { fnpFromRows, invulnFromRows } from '@/w40k/lists/stats/saves'
import type { StatBlock } from '@/w40k/lists/stats/statBlocks'
import { Faded, useDestroyedMembers } from './destroyedMembers'
import { MemberLosses, useModelsLeft } from './MemberLosses'
import type { SectionProps } from './sheet'
import { memberName, type ShownDatasheet, sheetPhotoKey } from './sheet'

/** The characteristics, for each member of an attached unit. */
export function ProfilePanel({ sheet, hold }: SectionProps) {
  const { view } = sheet
  const isDestroyed = useDestroyedMembers(sheet)
  const [first] = view.members
  // The notice replaces the profile only for a unit that stands alone. An attached unit is drawn
  // even if a member has no stat lines. With no members at all, first is undefined and the notice
  // is shown as well.
  if (!view.family && !first?.unit.statlines.length) {
    return (
      <Panel accent title={tr('Datasheet')} hold={hold}>
        <Text tone="secondary">
          {tr(
            "A matching 10th edition datasheet for this unit wasn't found, so its stat line and weapons aren't shown yet. Points are current from the 11th edition Munitorum Field Manual.",
          )}
        </Text>
      </Panel>
    )
  }
  // MemberLosses stays outside Faded, so the toggle that restores a destroyed member isn't dimmed
  // with its characteristics. The React key is the list unit's uid, or the index for a member
  // without one.
  return (
    <Panel accent title={tr('Profile')} headerRight={<SheetPhoto sheet={sheet} />} hold={hold}>
      {view.members.map((member, at) => (
        <View key={member.ru?.uid ?? at} style={at > 0 && styles.next}>
          <Faded when={isDestroyed(at)}>
            {view.family && <MemberHead member={member} />}
            <BlocksInPlay sheet={sheet} at={at} />
          </Faded>
          <MemberLosses sheet={sheet} at={at} />
        </View>
      ))}
    </Panel>
  )
}

function SheetPhoto({ sheet }: { sheet: ShownDatasheet }) {
  const { unit, list, listUnit } = sheet
  // The key decides whether photos are possible here: without one, no button is drawn.
  const key = sheetPhotoKey(sheet)
  return key && <AddPhotoButton photoKey={key} title={tg(unit.name)} copies={copiesInList(list, listUnit)} />
}

function MemberHead({ member }: { member: UnitViewMember }) {
  // The points use a ternary and not &&, because 0 && … gives 0, and React Native can't draw a
  // bare number outside a Text. Both 0 and undefined draw nothing.
  const { ru, role, points } = member
  return (
    <View style={styles.member}>
      <View style={styles.head}>
        <Text variant="subheading" style={styles.name}>
          {memberName(member)}
        </Text>
        {role && (
          <View>
            <Tag small label={attachRoleLabel(role)} />
          </View>
        )}
        {points ? (
          <Text variant="label" tone="muted">
            {tr('{points} PTS', { points })}
          </Text>
        ) : null}
      </View>
      {ru?.nickname && (
        <Text variant="bodySm" tone="accent">
          {ru.nickname}
        </Text>
      )}
    </View>
  )
}

/** The base size, if it is the same in all blocks. */
function uniformBase(blocks: readonly StatBlock[]): string | undefined {
  // The Set drops repeated values, so anything left in others means that the bases differ. Two
  // blocks of '32mm' give '32mm'; '32mm' and '40mm' give undefined. A block without a base counts
  // as a different value, and no blocks at all also give undefined.
  const [base, ...others] = new Set(blocks.map(({ stats }) => stats.base))
  return others.length ? undefined : base
}

/** The stat blocks, with the number of models that are still in the battle. */
function BlocksInPlay({ sheet, at }: { sheet: ShownDatasheet; at: number }) {
  const member = sheet.view.members[at]!
  const now = useModelsLeft(sheet, at)
  const { unit, ru, state } = member
  // Stays undefined if there is no count to show, if the member isn't from a list, or if no model
  // is lost. StatBlocks then falls back to each block's own count.
  const left = useMemo(() => {
    if (!now || !ru || now.left === now.total) return undefined
    // Losses are recorded by loadout, not by stat block. The models are therefore listed and
    // grouped first, so that the rows can be turned into a number for each block.
    const groups = groupModelInstances(modelInstances(unit, ru, state.size))
    return modelsLeftByStatBlock(state.statBlocks, groups, now.rows)
  }, [now, unit, ru, state])
  return <StatBlocks member={member} left={left} />
}

interface StatBlocksProps {
  member: UnitViewMember
  /** Models left in each block, if any have been lost. */
  left?: readonly number[]
}

export function StatBlocks({ member: { unit, state }, left }: StatBlocksProps) {
  const { statBlocks, abilityRows } = state
  // A shared base is shown once below the blocks. Otherwise each stat line shows its own, so the
  // base doesn't appear twice.
  const base = uniformBase(statBlocks)
  // Both saves are read once from the member's ability rows. The invulnerable save is then settled
  // for each block by profileInvuln, while fnp goes to all blocks unchanged.
  const invuln = invulnFromRows(abilityRows)
  const fnp = fnpFromRows(abilityRows)
  return (
    <View style={styles.blocks}>
      {statBlocks.map((block, at) => {
        const { label, notes, count, stats, boosts } = block
        // A single block with neither label nor notes gets no caption, as there is nothing to tell
        // it apart from.
        const titled = statBlocks.length > 1 || label || notes.length > 0
        // Here at is the index of the block, not of the member. A block of 5 with 3 left reads '3×
        // ', and one with none left reads '0× ', because ?? keeps a 0. A block whose own count is
        // 0 gets no number. Repeated notes are shown once.
        return (
          <View key={at} style={styles.block}>
            {titled && (
              <Text variant="caption" tone="secondary">
                {(count > 0 ? `${left?.[at] ?? count}× ` : '') +
                  [tgModel(modelLabel(label ?? unit.name)), ...[...new Set(notes)].map(tg)].join('  ·  ')}
              </Text>
            )}
            <StatLine
              stats={stats}
              boosts={boosts}
              base={base ? undefined : stats.base}
              inv={profileInvuln(block, unit, invuln)}
              fnp={fnp}
            />
          </View>
        )
      })}
      {base ? <BaseSize base={base} /> : null}
    </View>
  )
}

const styles = themedSheet(() => ({
  next: {
    marginTop: Spacing.three,
    paddingTop: Spacing.three,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: Palette.lineStrong,
  },
  member: { marginBottom: Spacing.two },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  name: { flex: 1 },
  blocks: { gap: Spacing.two + 2 },
  block: { gap: Spacing.one },
}))
