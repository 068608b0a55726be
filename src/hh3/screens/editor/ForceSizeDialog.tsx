import { useState } from 'react'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Dialog } from '@/ui/Dialog'
import { DialogButtons } from '@/ui/DialogButtons'
import { GameSizePicker } from '@/ui/GameSizePicker'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import type { HH3Data } from '../../data/records'
import { HH3_POINTS_LIMITS, setHH3PointsLimit } from '../../lists/force'
import type { HH3Roster } from '../../lists/records'
import { hasLordsCap, rosterTotals } from '../../lists/rosterTotals'
import { forces } from '../../lists/useHH3Rosters'

interface ForceSizeProps {
  data: HH3Data
  force: HH3Roster
  onClose: () => void
}

export const ForceSizeDialog = ({ visible, ...props }: ForceSizeProps & { visible: boolean }) => (
  <Dialog visible={visible} onClose={props.onClose}>
    <SheetHeader eyebrow={tr('Horus Heresy')} title={tr('Game Size')} />
    <ForceSize {...props} />
  </Dialog>
)

/** Remounted each time the dialog opens, so that it starts from the current size. */
function ForceSize({ data, force, onClose }: ForceSizeProps) {
  const { accent } = useFactionTheme().faction
  const [pointsLimit, setPointsLimit] = useState(force.pointsLimit)
  const { points, warlordLowCap } = rosterTotals(data, setHH3PointsLimit(force, pointsLimit))
  const over = points - pointsLimit
  return (
    <>
      <GameSizePicker
        value={pointsLimit}
        onChange={setPointsLimit}
        accent={accent}
        sizes={HH3_POINTS_LIMITS}
      />
      <Text variant="caption" tone="secondary">
        {hasLordsCap(data, force)
          ? tr('{points} of {pointsLimit} pts spent · Warlord and Lords of War up to {cap} pts', {
              points,
              pointsLimit,
              cap: warlordLowCap,
            })
          : `${points} ${tr('/ {pointsLimit} pts', { pointsLimit })}`}
      </Text>
      {over > 0 && (
        <Text variant="caption" tone="danger">
          {tr('At {pointsLimit} pts this force is {over} pts over.', { pointsLimit, over })}
        </Text>
      )}
      <DialogButtons
        title={tr('Set Game Size')}
        disabled={pointsLimit === force.pointsLimit}
        onPress={() => {
          forces.edit(force.id, (now) => setHH3PointsLimit(now, pointsLimit))
          onClose()
        }}
        onCancel={onClose}
      />
    </>
  )
}
