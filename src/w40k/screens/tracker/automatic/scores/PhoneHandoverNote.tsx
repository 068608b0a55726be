import { tr } from '@/i18n/tr'
import { Text } from '@/ui/Text'
import type { TrackerView } from '../../view'
import { useTrackerFlow } from '../flow/TrackerFlow'

/** Announces that the phone changes hands, on the last sheet of one player and on the first sheet of the next. */
export function PhoneHandoverNote({ due, view }: { due: string | undefined; view: TrackerView }) {
  const { spot, next } = useTrackerFlow(({ dueScores }) => {
    const at = dueScores.findIndex(({ id }) => id === due)
    return { spot: dueScores[at]?.spot, next: at < 0 ? undefined : dueScores[at + 1]?.spot }
  })
  return (
    <>
      {spot?.handover && (
        <Text variant="subheading" tone="accent" style={{ textTransform: 'uppercase' }}>
          {tr('OVER TO {name}', { name: view.sides[spot.side].name })}
        </Text>
      )}
      {next?.handover && (
        <Text variant="caption" tone="muted">
          {tr('Next up: {name}', { name: view.sides[next.side].name })}
        </Text>
      )}
    </>
  )
}
