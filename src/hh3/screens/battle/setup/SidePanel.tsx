import type { Href } from 'expo-router'
import { type ReactNode, useRef } from 'react'
import { View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { CreateFirstItem, useCreateFirstItem } from '@/lists/CreateFirstItem'
import { Panel } from '@/ui/Panel'
import { PickerRow } from '@/ui/PickerSheet'
import { rowStyles } from '@/ui/rowStyles'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { type BothSides, type HH3Side, otherSide } from '../../../battle/records'
import type { HH3Data } from '../../../data/records'
import { factionById, LEGIONS_SHARED_LIST } from '../../../lists/pack'
import type { HH3Roster } from '../../../lists/records'
import { rosterTotals } from '../../../lists/rosterTotals'
import { forces } from '../../../lists/useHH3Rosters'
import { useHH3Theme } from '../../useHH3Theme'
import { Caption } from '../parts'
import { sideName } from './sideName'

interface SidePanelProps {
  data: HH3Data
  side: HH3Side
  saved: readonly HH3Roster[]
  picks: BothSides<readonly string[]>
  /** Why the two forces can't fight together. */
  refusal: string | undefined
  onPick: (id: string) => void
  /** Whether the side's player has the force on another phone. */
  elsewhere?: boolean
  children?: ReactNode
}

/** Reads the store directly, since a covered page only re-renders with a new force once it is visible again. */
const newestForce = (): string | undefined => forces.data.getState().items[0]?.id

/** Panel for choosing the force of a side, or two forces that fight as one. */
export function SidePanel(props: SidePanelProps) {
  const { data, side, saved, picks, refusal, onPick, elsewhere = false, children } = props
  const own = picks[side]
  const theirs = picks[otherSide(side)]
  const free = saved.filter(({ id }) => !theirs.includes(id))
  const before = useRef<string>(undefined)
  // Picks the force that the player has just made on the page that `pickMade` opens. If they come back without making
  // one, nothing is picked.
  const pickMade = useCreateFirstItem(free, () => {
    const made = newestForce()
    if (made !== undefined && made !== before.current) onPick(made)
  })
  const make = (place: Href) => {
    before.current = newestForce()
    pickMade(place)
  }
  return (
    <Panel title={sideName(side)}>
      <View style={rowStyles.column}>
        <Caption>
          {tr(
            'Pick one force, or two for a Doubles side: the pair fights as one army and shares the side’s reaction pool.',
          )}
        </Caption>
        {elsewhere && own.length < 2 && (
          <CreateFirstItem
            text={
              own.length
                ? undefined
                : tr(
                    'Side Two’s force has to be on this device too: its player shares it, and you import it.',
                  )
            }
            title={tr('Import List')}
            onMake={() => make('/hh3/force/import')}
          />
        )}
        {!elsewhere && free.length === 0 && (
          <CreateFirstItem
            text={
              saved.length
                ? tr('All your forces are on the other side.')
                : tr('No forces yet. Forge one from the Horus Heresy home first.')
            }
            title={tr('New Force')}
            onMake={() => make('/hh3/force/new')}
          />
        )}
        {saved.map((force) => (
          <ForceRow
            key={force.id}
            data={data}
            force={force}
            side={side}
            place={own.indexOf(force.id)}
            locked={theirs.includes(force.id) || (own.length >= 2 && !own.includes(force.id))}
            onPress={() => onPick(force.id)}
          />
        ))}
        {refusal !== undefined && (
          <Text variant="caption" tone="danger">
            {tr('This pair cannot form a side: {v}.', { v: refusal })}
          </Text>
        )}
        {children}
      </View>
    </Panel>
  )
}

interface ForceRowProps {
  data: HH3Data
  force: HH3Roster
  side: HH3Side
  /** Index of this force among those picked for the side; -1 if it isn't picked. */
  place: number
  locked: boolean
  onPress: () => void
}

function ForceRow({ data, force, side, place, locked, onPress }: ForceRowProps) {
  const { accent } = useHH3Theme(force.legion)
  const army = factionById(data, force.legion ?? LEGIONS_SHARED_LIST)?.name ?? 'Legiones Astartes'
  const name = tg(force.name)
  const sub = tr('{v} · {points} pts', { v: tg(army), points: rosterTotals(data, force).points })
  const mark = place === 0 ? tr('Chosen') : tr('Teammate')
  return (
    <PickerRow
      label={name}
      sub={sub}
      // Name the side, too, since the other side's panel lists the same forces.
      accessibilityLabel={[name, sub, ...(place < 0 ? [] : [mark]), sideName(side)].join(', ')}
      colour={accent}
      chosen={place >= 0}
      locked={locked}
      right={place >= 0 && <Tag small color={accent} label={mark} />}
      onPress={onPress}
    />
  )
}
