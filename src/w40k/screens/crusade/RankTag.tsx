/*
 * Shows a rank as a small accent tag, looking up its name and translating that for display.
 */
import { tg } from '@/i18n/content'
import { Tag } from '@/ui/Tag'
import { rankName } from '@/w40k/lists/crusade/cards'

interface RankTagProps {
  rank: string
  /** Defaults to the faction's accent. */
  color?: string
}

export const RankTag = ({ rank, color }: RankTagProps) => (
  <Tag small accent color={color} label={tg(rankName(rank))} />
)
