import { tr } from '@/i18n/tr'
import { PageRow } from '@/ui/PageRow'
import { Panel } from '@/ui/Panel'
import { Installer } from './Installer'
import { rowCaption, useInstallOffer } from './offer'

/** Installs the app from the settings, for players who use it in a browser. */
export function InstallRow() {
  const offer = useInstallOffer()
  if (offer.kind === 'none') return null
  return (
    <Panel title={tr('Install')}>
      <Installer offer={offer}>
        {(way) => <PageRow icon="install" title={tr('Install App')} caption={rowCaption(offer)} {...way} />}
      </Installer>
    </Panel>
  )
}
