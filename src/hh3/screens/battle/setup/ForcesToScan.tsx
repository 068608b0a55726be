import { tgHeresy as tg } from '@/i18n/content'
import { joinWithColon, tr } from '@/i18n/tr'
import type { HH3Roster } from '../../../lists/records'
import { ForceCode } from '../../sharing/ForceExports'
import { Caption } from '../parts'

/** Shows the forces of Side Two's player as codes that the phone which sets up the battle can import. */
export function ForcesToScan({ forces }: { forces: readonly HH3Roster[] }) {
  if (!forces.length) return null
  const code = tr('Quorvel QR code')
  return (
    <>
      <Caption>
        {tr(
          'Side One has to choose this force, too, on their device. If it isn’t there yet, they import it with this code.',
        )}
      </Caption>
      {forces.map((force) => (
        <ForceCode key={force.id} force={force} title={joinWithColon(code, tg(force.name))} />
      ))}
    </>
  )
}
