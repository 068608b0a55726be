import { tr } from '@/i18n/tr'
import { hasCamera } from '@/platform/qrCamera'
import { AccentButton } from './AccentButton'
import { Text } from './Text'

interface CameraRefusedProps {
  /** Why the camera is needed. */
  reason: string | undefined
  colour?: string
  onAsk: () => void
}

/** Shown if the camera can't be used. Offers to ask again only if the browser can give access to a camera. */
export function CameraRefused({ reason, colour, onAsk }: CameraRefusedProps) {
  const canAsk = hasCamera()
  return (
    <>
      <Text color={colour} style={CENTRED}>
        {canAsk
          ? reason
          : tr('Browsers only allow the camera on https pages. Type the code instead of scanning it.')}
      </Text>
      {canAsk && <AccentButton title={tr('Grant Camera Access')} onPress={onAsk} />}
    </>
  )
}

const CENTRED = { textAlign: 'center' } as const
