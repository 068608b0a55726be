import { memo } from 'react'
import { listCoverKey } from '@/basics/photoKeys'
import { tr, trn } from '@/i18n/tr'
import { CardChip, CardSize, DANGER_CHIP_COLOUR, ListCard, ListCardPoints } from '@/lists/ListCard'
import { isLocked } from '@/lists/locks'
import { singleTap } from '@/platform/doubleTap'
import { getHH3Banner } from '@/theme/hh3Banners'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { useOwnPicture } from '@/ui/factionArt'
import type { HH3Data } from '../../data/records'
import { unitCount } from '../../lists/force'
import type { HH3Roster } from '../../lists/records'
import { rosterTotals } from '../../lists/rosterTotals'
import { forces } from '../../lists/useHH3Rosters'
import { askToDelete } from '../forceActions'
import { useHH3Theme } from '../useHH3Theme'
import { useWayToForce } from '../useWayToForce'
import { sideOf } from '../words'

interface ForceCardProps {
  data: HH3Data | undefined
  force: HH3Roster
  active: boolean
}

/** One force of the list, with the actions for it. */
export const ForceCard = memo(function ForceCard({ data, force, active }: ForceCardProps) {
  useThemeRepaint()
  const theme = useHH3Theme(force.legion)
  const wayToForce = useWayToForce()
  const { id, pointsLimit } = force
  const cover = useOwnPicture(listCoverKey(id))
  const image = cover ?? getHH3Banner(force.legion)
  const onArt = image !== undefined
  const locked = isLocked(force)
  const units = unitCount(force)
  return (
    <ListCard
      name={force.name}
      detail={`${sideOf(force.allegiance)} · ${units} ${trn(units, 'unit', 'units')}`}
      tags={active ? [tr('ACTIVE')] : []}
      theme={theme}
      image={image}
      size={
        data ? (
          <ListCardPoints points={rosterTotals(data, force).points} pointsLimit={pointsLimit} onArt={onArt} />
        ) : (
          <CardSize text={tr('{pointsLimit} pts limit', { pointsLimit })} onArt={onArt} />
        )
      }
      {...wayToForce(id)}
    >
      <CardChip
        icon={active ? 'star' : 'star-outline'}
        color={active ? theme.accentOnArt : undefined}
        label={active ? tr('Active force') : tr('Set as active force')}
        onPress={() => forces.setActive(id)}
      />
      <CardChip
        icon="copy"
        label={tr('Duplicate force')}
        onPress={singleTap(() => forces.duplicateRoster(id))}
      />
      <CardChip
        icon={locked ? 'lock' : 'lock-open'}
        label={tr('Lock force')}
        checked={locked}
        onPress={() => forces.setLocked(id, !locked)}
      />
      <CardChip
        icon="close"
        color={DANGER_CHIP_COLOUR}
        label={tr('Delete force')}
        dim={locked}
        onPress={() => askToDelete(force)}
      />
    </ListCard>
  )
})
