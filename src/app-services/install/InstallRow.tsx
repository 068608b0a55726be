import { useState } from 'react'
import { tr } from '@/i18n/tr'
import { PageRow } from '@/ui/PageRow'
import { Panel } from '@/ui/Panel'
import { HowTo } from './HowTo'
import { install, rowCaption, useInstallOffer } from './offer'

/** The way to install the app, in the settings of whoever uses it in a browser. */
export function InstallRow() {
  const offer = useInstallOffer()
  const [open, setOpen] = useState(false)
  if (offer.kind === 'none') return null
  return (
    <Panel title={tr('Install')}>
      <PageRow
        icon="install"
        title={tr('Install App')}
        caption={rowCaption(offer)}
        onPress={() => void install(offer, () => setOpen(true))}
      />
      <HowTo
        kind={offer.kind === 'android' ? 'android' : 'ios'}
        visible={open}
        onClose={() => setOpen(false)}
      />
    </Panel>
  )
}
