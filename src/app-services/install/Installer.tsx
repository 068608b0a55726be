/*
 * Gives a button its press behaviour for an install offer and hosts the instructions it may open.
 * For iOS and Android offers a press opens the how-to sheet; for other kinds it runs install().
 */
import type { ReactNode } from 'react'
import type { InstallOffer } from '@/platform/installOffer'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import type { PressHandlers } from '@/ui/wayTo'
import { HowTo } from './HowTo'
import { install } from './offer'

interface InstallerProps {
  offer: InstallOffer
  onInstalled?: () => void
  /** Renders the button, which installs the app or shows how to do that by hand. */
  children: (way: PressHandlers) => ReactNode
}

export function Installer({ offer, onInstalled, children }: InstallerProps) {
  const howTo = useSheetController<'ios' | 'android'>()
  const { kind } = offer
  // Only "accepted" counts as installed. Opening a store page resolves to "store", so onInstalled
  // isn't called then.
  const onPress = () => void install(offer).then((result) => result === 'accepted' && onInstalled?.())
  return (
    <>
      {children(kind === 'ios' || kind === 'android' ? howTo.way(kind) : { onPress })}
      <SheetHost of={howTo}>
        {(phone, isOpen) => <HowTo kind={phone} visible={isOpen} onClose={howTo.close} />}
      </SheetHost>
    </>
  )
}
