import { tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { MarkToggle } from '@/ui/MarkToggle'

interface UseToggleProps {
  /** Name of the ability or the piece of wargear. */
  name: string
  used: boolean
  /** How often the ability has been used, if it can be used several times: "1/2". */
  pieces?: string
  /** Whether this phone may mark the ability or wargear as used. */
  writes: boolean
  /** How long the ability stays used: for the battle, the round or the turn. */
  per: 'battle' | 'round' | 'turn'
  accent: string
  onPress: () => void
}

/** Marks an ability or a piece of wargear with limited uses as used, or removes the mark. */
export function UseToggle({ name, used, pieces, writes, per, accent, onPress }: UseToggleProps) {
  const ability = tgRule(name)
  return (
    <MarkToggle
      text={[wordsFor(used, writes, per), pieces].filter(Boolean).join(' · ')}
      label={
        used
          ? tr('{name} is used. Tap to restore it.', { name: ability })
          : tr('Mark {name} used', { name: ability })
      }
      on={used}
      disabled={!writes}
      accent={accent}
      onPress={onPress}
    />
  )
}

function wordsFor(used: boolean, writes: boolean, per: UseToggleProps['per']): string {
  if (writes && !used) return tr('MARK USED')
  switch (per) {
    case 'round':
      return writes ? tr('USED THIS ROUND - TAP TO RESTORE') : tr('USED THIS ROUND')
    case 'turn':
      return writes ? tr('USED THIS TURN - TAP TO RESTORE') : tr('USED THIS TURN')
    default:
      return writes ? tr('USED - TAP TO RESTORE') : tr('USED')
  }
}
