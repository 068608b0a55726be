import { useMemo } from 'react'
import { View } from 'react-native'
import { messageOf } from '@/backend/errors'
import { tgHeresy as tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { hh3ThemeForMode } from '@/theme/hh3Banners'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Labelled } from '@/ui/Labelled'
import { Text } from '@/ui/Text'
import { HH3_ALLEGIANCES, type HH3Allegiance, type HH3Data, type HH3Faction } from '../../data/records'
import { allegiancesOf, canFormForce, drawsSharedAstartes, LEGIONS_SHARED_LIST } from '../../lists/pack'
import { forces } from '../../lists/useHH3Rosters'
import { useWayToForce } from '../useWayToForce'
import { sideOf } from '../words'
import {
  createForceFromShelf,
  type FieldableForce,
  type LeftOutUnit,
  nameWithCopies,
  type StartedForce,
} from './startForce'

export interface StartChoices {
  paintedOnly: boolean
  size: number
  allegiance: HH3Allegiance
  /** The Legion chosen for the new force, if the force is made from models that all Legions can use. */
  legion?: string
}

export const DEFAULT_START_CHOICES: StartChoices = { paintedOnly: false, size: 3000, allegiance: 'loyalist' }

const SIZES = [1000, 1500, 2000, 2500, 3000]

interface StartForceSheetProps {
  data: HH3Data
  faction: HH3Faction
  fieldable: FieldableForce
  choices: StartChoices
  onChoose: (choices: StartChoices) => void
  /** Called with the units that didn't fit. */
  onStarted: (leftOut: readonly LeftOutUnit[]) => void
  onClose: () => void
}

/** Starts a force from the models on a shelf, and previews it first. */
export function StartForceSheet(props: StartForceSheetProps) {
  const { data, faction, fieldable, choices, onChoose, onStarted, onClose } = props
  const wayToForce = useWayToForce()
  const { size, paintedOnly } = choices
  const isShared = faction.id === LEGIONS_SHARED_LIST
  const legion = isShared ? choices.legion : faction.id
  const sides = allegiancesOf(data, legion)
  const allegiance = sides.find((side) => side === choices.allegiance) ?? sides[0]!
  const { points } = fieldable
  const units = fieldable.units.reduce((sum, { copies }) => sum + copies, 0)

  // Made once, so that the force shown is the one saved.
  const started = useMemo((): StartedForce | string => {
    try {
      const name = tr('{name} Shelf', { name: faction.name })
      return createForceFromShelf(data, faction, fieldable, { name, legion, allegiance, pointsLimit: size })
    } catch (error) {
      return messageOf(error)
    }
  }, [data, faction, fieldable, legion, allegiance, size])
  const { force, added, unplaced } =
    typeof started === 'string' ? { force: undefined, added: [], unplaced: [] } : started

  const create = () => {
    if (!force) return
    onClose()
    forces.saveRoster(force)
    onStarted(unplaced)
    wayToForce(force.id).onPress()
  }
  return (
    <CrusadeSheet
      visible
      onClose={onClose}
      icon="rosters"
      eyebrow={tr('START A FORCE · {toUpperCase}', { toUpperCase: tg(faction.name).toUpperCase() })}
      title={trn(units, '{n} unit · {v} pts', '{n} units · {v} pts', { v: points })}
      caption={tr(
        'A new force named “{fid} Shelf” with everything {v} above, each unit in the first printed slot that takes it. Trim it in the editor; the shelf is not changed.',
        { fid: faction.name, v: paintedOnly ? tr('painted') : tr('owned') },
      )}
      primary={{
        title: tr('Create the Force'),
        disabled: !units || !force || !canFormForce(data, faction.id),
        onPress: create,
      }}
    >
      {isShared && (
        <Labelled tone="muted" label={tr('LEGION')}>
          <View style={styles.chips}>
            <Chip
              small
              role="radio"
              label={tr('None')}
              on={!choices.legion}
              onPress={() => onChoose({ ...choices, legion: undefined })}
            />
            {data.factions
              .filter(({ id }) => id !== LEGIONS_SHARED_LIST && drawsSharedAstartes(data, id))
              .map(({ id, name }) => (
                <Chip
                  key={id}
                  small
                  role="radio"
                  label={tg(name)}
                  accent={hh3ThemeForMode(id).accent}
                  on={id === choices.legion}
                  onPress={() => onChoose({ ...choices, legion: id })}
                />
              ))}
          </View>
        </Labelled>
      )}
      <Labelled tone="muted" label={tr('ALLEGIANCE')}>
        <View style={styles.chips}>
          {HH3_ALLEGIANCES.map((side) => (
            <Chip
              key={side}
              small
              role="radio"
              label={sideOf(side)}
              on={side === allegiance}
              disabled={!sides.includes(side)}
              onPress={() => onChoose({ ...choices, allegiance: side })}
            />
          ))}
        </View>
      </Labelled>
      <Labelled tone="muted" label={tr('GAME SIZE')}>
        <View style={styles.chips}>
          {SIZES.map((offered) => (
            <Chip
              key={offered}
              small
              role="radio"
              label={String(offered)}
              on={offered === size}
              onPress={() => onChoose({ ...choices, size: offered })}
            />
          ))}
        </View>
      </Labelled>
      {points > size && (
        <Text variant="bodySm" tone="warning">
          {tr('{points} pts is over the {limit} pt limit; the editor will show what to cut.', {
            points,
            limit: size,
          })}
        </Text>
      )}
      {typeof started === 'string' && (
        <Text variant="bodySm" tone="danger">
          {tr('This data can’t start a force: {problem}', { problem: started })}
        </Text>
      )}
      {added.length > 0 && (
        <Text variant="bodySm" tone="secondary">
          {tr('Your Command choices earn {join}: added and filled from the shelf.', {
            join: added.map(tg).join(', '),
          })}
        </Text>
      )}
      {unplaced.length > 0 && (
        <Text variant="bodySm" tone="warning">
          {tr('Left out: {join}.', {
            join: unplaced.map((row) => `${nameWithCopies(row)} (${row.reason})`).join('; '),
          })}
        </Text>
      )}
    </CrusadeSheet>
  )
}

const styles = themedSheet(() => ({ chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two } }))
