import type { BySide, Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { Segments } from '@/ui/Segments'
import { useSideColours } from './SideColours'

interface SideChoiceProps {
  value: Side | undefined
  onChange: (side: Side) => void
  /** Highlight the opponent in their own colour instead of the player's. */
  opponentTinted?: boolean
  labels?: BySide<string>
  disabled?: boolean
}

/** Chooses a side: "You" or "Opponent". */
export function SideChoice({ value, onChange, opponentTinted = false, labels, disabled }: SideChoiceProps) {
  const colours = useSideColours()
  return (
    <Segments<Side | ''>
      options={[
        { value: 'me', label: labels?.me ?? tr('You') },
        { value: 'opponent', label: labels?.opponent ?? tr('Opponent') },
      ]}
      value={value ?? ''}
      disabled={disabled}
      accent={colours[opponentTinted && value === 'opponent' ? 'opponent' : 'me'].accent}
      onChange={(side) => side && onChange(side)}
    />
  )
}
