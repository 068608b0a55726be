import { tr } from '@/i18n/tr'
import { Segments } from '@/ui/Segments'
import type { Side } from '@/w40k/battle/records'
import { useSideColours } from './SideColours'

interface SideChoiceProps {
  value: Side | undefined
  onChange: (side: Side) => void
  /** The colour that the opponent is chosen in; without it, the player's. */
  opponentTinted?: boolean
}

/** "You" or "Opponent" */
export function SideChoice({ value, onChange, opponentTinted = false }: SideChoiceProps) {
  const colours = useSideColours()
  return (
    <Segments<Side | ''>
      options={[
        { value: 'me', label: tr('You') },
        { value: 'opponent', label: tr('Opponent') },
      ]}
      value={value ?? ''}
      accent={colours[opponentTinted && value === 'opponent' ? 'opponent' : 'me'].accent}
      onChange={(side) => side && onChange(side)}
    />
  )
}
