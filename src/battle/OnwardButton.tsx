import type { ComponentProps } from 'react'
import { pageChanged } from '@/platform/doubleTap'
import { AccentButton } from '@/ui/AccentButton'

/** Leads on to another step, whose button the second tap of a double tap must not press. */
export const OnwardButton = ({ onPress, ...button }: ComponentProps<typeof AccentButton>) => (
  <AccentButton
    {...button}
    onPress={() => {
      onPress?.()
      pageChanged()
    }}
  />
)
