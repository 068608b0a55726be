/*
 * Opens the page that belongs to a scanned code. The scanner passes each text it reads to `open`,
 * which has it parsed, turns the result into a route and pushes that route. Closing is left to the
 * parent through `onClose`.
 */
import { useRouter } from 'expo-router'
import { parseCommunityScan, type ScannedCommunityLink } from '@/community/handles'
import { tr } from '@/i18n/tr'
import { QrScanner } from '@/ui/QrScanner'

/**
 * A join code leads to the page for joining, whereas a club's handle leads to the club's own page.
 */
function routeOf(scan: ScannedCommunityLink) {
  if (scan.kind === 'club')
    return { pathname: '/community/join/[code]', params: { code: scan.code } } as const
  const { handle } = scan
  return scan.kind === 'player'
    ? ({ pathname: '/u/[handle]', params: { handle } } as const)
    : ({ pathname: '/community/club/[handle]', params: { handle } } as const)
}

/** Opens the club or the player whose code the camera sees. */
export function CommunityQrScanner({ visible, onClose }: { visible: boolean; onClose: () => void }) {
  const router = useRouter()
  // Returns false for text that is no community code, without leaving the page.
  const open = (text: string): boolean => {
    const scan = parseCommunityScan(text)
    if (scan) router.push(routeOf(scan))
    return scan !== undefined
  }
  return (
    <QrScanner
      visible={visible}
      onClose={onClose}
      onCode={open}
      hint={tr('Point at a club’s join code or a friend’s profile code')}
      reason={tr('Camera access is needed to scan a club’s or a friend’s QR code.')}
    />
  )
}
