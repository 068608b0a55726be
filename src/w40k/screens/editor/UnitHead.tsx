import type { ReactNode } from 'react'
import { View } from 'react-native'
import { tr, trc } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, relicGold, Spacing, themedSheet } from '@/theme/tokens'
import { confirm } from '@/ui/confirm'
import { IconButton } from '@/ui/IconButton'
import { overArtStyles } from '@/ui/RowArt'
import { MatchHint } from '@/ui/SearchField'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { hasCrusadeHistory, isCrusadeForce } from '@/w40k/lists/crusade/records'
import { useRosters } from '@/w40k/lists/RostersProvider'
import {
  isLineBelowHeading,
  type UnitRowContent,
  unattachedText,
  unitRowContentById,
} from './entry/unitRowContent'

interface UnitSummaryProps {
  head: UnitRowContent
  hint?: string
  /** Says whether the player owns the unit's models. Shown after the number of models. */
  ownership: ReactNode
}

/** Summary of a unit: its name and marks, its size and loadout, and the units that it is attached to. */
export function UnitSummary({ head, hint, ownership }: UnitSummaryProps) {
  const { mode } = useFactionTheme()
  const gold = relicGold(mode)
  const relations = head.relations ? head.relations.split('\n') : []
  return (
    <View style={styles.main}>
      <View style={styles.name}>
        <Text variant="subheading" numberOfLines={2} style={styles.nameText}>
          {head.name}
        </Text>
        {head.allied && <Tag small label={trc('unit', 'Allied')} />}
        {head.legends && <Tag small color={Palette.warning} label={tr('Legends')} />}
        {head.summoned && <Tag small color={Palette.summoned} label={tr('Summoned')} />}
        {head.warlord && <Tag small accent label={tr('Warlord')} />}
      </View>
      {head.nickname && (
        <Text variant="bodySm" tone="accent" numberOfLines={1}>
          {head.nickname}
        </Text>
      )}
      {head.enhancement && (
        <Tag small lines={2} color={gold} label={`${tr('Enhancement')} · ${head.enhancement}`} />
      )}
      {head.upgrade && <Tag small lines={2} color={gold} label={`${tr('Upgrade')} · ${head.upgrade}`} />}
      <MatchHint hint={hint} />
      <Text variant="bodySm" tone="secondary">
        {head.count}
        {ownership}
      </Text>
      {head.loadout !== '' && (
        <Text variant="caption" tone="muted">
          {head.loadout}
        </Text>
      )}
      {relations.map((line, at) =>
        isLineBelowHeading(line) ? (
          <Text key={at} variant="bodySm" tone="secondary" numberOfLines={2}>
            {line}
          </Text>
        ) : (
          <Text key={at} variant="label" tone="accent" style={styles.relation}>
            {line}
          </Text>
        ),
      )}
      {head.alone && (
        <Text variant="caption" tone={head.alone === 'support' ? 'danger' : 'muted'}>
          {unattachedText(head.alone)}
        </Text>
      )}
    </View>
  )
}

interface UnitPriceProps {
  head: UnitRowContent
  pictured: boolean
}

export function UnitPrice({ head: { points, surcharge }, pictured }: UnitPriceProps) {
  return (
    <View style={[styles.priced, pictured && overArtStyles.ground]}>
      <View style={styles.price}>
        <Text variant="statLg" tone="accent">
          {points}
        </Text>
        <Text variant="label" tone="muted">
          {tr('PTS')}
        </Text>
      </View>
      {surcharge && (
        <Text variant="label" tone="warning" style={styles.surcharge}>
          {surcharge}
        </Text>
      )}
    </View>
  )
}

interface UnitActionsProps {
  id: string
  uid: string
  head: UnitRowContent
}

/** Opens the builder for a character that the player has created. */
export function EditCharacterButton({ id, uid, head: { name, archetype } }: UnitActionsProps) {
  const wayTo = useWayToPage()
  if (archetype === undefined) return null
  const builder = wayTo('roster/crucible', { id, archetype, uid })
  return <IconButton icon="edit" label={tr('Edit {name}', { name })} {...builder} />
}

export function UnitActions({ id, uid, head }: UnitActionsProps) {
  const { name } = head
  const { getRoster, duplicateUnit, removeUnit } = useRosters((state) => ({
    getRoster: state.getRoster,
    duplicateUnit: state.duplicateUnit,
    removeUnit: state.removeUnit,
  }))
  const duplicate = () => {
    // Read the limit again: a quick second tap can come before the row has re-rendered.
    const { atMax, maxLabel } = unitRowContentById(getRoster(id), uid) ?? head
    if (!atMax) duplicateUnit(id, uid)
    else {
      confirm({
        title: tr('At Maximum'),
        message: tr("Can't duplicate {name}. Your army is already at the limit for this datasheet{v}.", {
          name,
          v: maxLabel ? ` (${maxLabel})` : '',
        }),
      })
    }
  }
  const remove = () => {
    const message = tr('It comes off this list with its wargear and Enhancement.')
    const roster = getRoster(id)
    const unit = isCrusadeForce(roster) && roster.units.find((entry) => entry.uid === uid)
    confirm({
      title: tr('Remove {name}?', { name }),
      message:
        unit && hasCrusadeHistory(unit)
          ? `${message} ${tr('Its Crusade card is lost too: its XP, honours and scars.')}`
          : message,
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        { text: tr('Remove'), style: 'destructive', onPress: () => removeUnit(id, uid) },
      ],
    })
  }
  return (
    <View style={styles.actions}>
      <EditCharacterButton id={id} uid={uid} head={head} />
      <IconButton icon="copy" label={tr('Duplicate {name}', { name })} dim={head.atMax} onPress={duplicate} />
      <IconButton icon="trash" label={tr('Remove {name}', { name })} danger onPress={remove} />
    </View>
  )
}

const styles = themedSheet(() => ({
  main: { gap: 3 },
  name: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: Spacing.two, rowGap: 2 },
  nameText: { flexShrink: 1 },
  relation: { marginTop: 2 },
  priced: { alignItems: 'flex-end' },
  price: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.one },
  surcharge: { letterSpacing: 0.4, fontSize: 10 },
  actions: { flexDirection: 'row', gap: Spacing.two + 2 },
}))
