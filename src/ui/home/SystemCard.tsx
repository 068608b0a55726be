import { tr } from '@/i18n/tr'
import type { CoverSource } from '../CoverImage'
import { HQBanner } from './HQBanner'

interface SystemCardProps {
  title: string
  sub: string
  image?: CoverSource
  /**
   * Key under which a picture of the player's own is stored for this card. If it is missing, the player can't choose
   * one.
   */
  artKey?: string
  tint: string
  tintBright: string
  chip?: string
  chipDot?: boolean
  rounded?: boolean
  onPress?: () => void
}

/** The banner of a game system; the one in use can't be pressed. */
export function SystemCard({ image, chip, chipDot, ...banner }: SystemCardProps) {
  const { title, onPress } = banner
  return (
    <HQBanner
      {...banner}
      art={image}
      chip={chip ? { label: chip, dot: chipDot } : undefined}
      accessibilityLabel={
        onPress ? tr('Switch to {title}', { title }) : tr('{title}, current game system', { title })
      }
    />
  )
}
