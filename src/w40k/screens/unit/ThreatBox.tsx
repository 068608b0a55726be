/*
 * Links the unit's sheet to the simulator and names the attacker in the route's parameters.
 */
import { tr } from '@/i18n/tr'
import { useWayToPage } from '@/ui/wayTo'
import { LinkBox } from './LinkBox'
import type { SectionProps } from './sheet'

/** Opens the combat simulator with this unit as the attacker. */
export function ThreatBox({ sheet: { own, list, listUnit, factionId, unit }, hold }: SectionProps) {
  const wayTo = useWayToPage()
  // List id and uid identify the player's own list entry; if one is missing, faction and datasheet
  // id are used.
  const params =
    own && list && listUnit ? { ar: list.id, auid: listUnit.uid } : { af: factionId, au: unit.id }
  return (
    <LinkBox
      title={tr('THREAT RANGE')}
      lines={[tr("Simulate this unit's damage")]}
      hold={hold}
      {...wayTo('threat-range', params)}
    />
  )
}
