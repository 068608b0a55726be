import { memo } from 'react'
import { Abandon } from '@/battle/Abandon'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { LayoutLockButton } from '@/ui/arrange/LayoutLockButton'
import { BattleSheetsButton } from '../sheets/BattleSheetsButton'

/** The buttons beside the title of a tracker. */
export const HeaderTools = memo(function HeaderTools({ onAbandon }: { onAbandon: () => void }) {
  const { accent } = useFactionTheme().faction
  return (
    <>
      <LayoutLockButton accent={accent} />
      <BattleSheetsButton />
      <Abandon onPress={onAbandon} />
    </>
  )
})
