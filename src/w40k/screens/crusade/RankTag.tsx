import { tg } from '@/i18n/content'
import { Tag } from '@/ui/Tag'
import { rankName } from '@/w40k/lists/crusade/cards'

interface RankTagProps {
  rank: string
  /** The faction's accent, when absent. */
  color?: string
}

export const RankTag = ({ rank, color }: RankTagProps) => (
  <Tag small accent color={color} label={tg(rankName(rank))} />
)
