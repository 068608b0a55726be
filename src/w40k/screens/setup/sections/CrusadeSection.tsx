import { theirCrusadePoints } from '@/w40k/battle/rules/formats/crusade'
import { CrusadePanel } from '../CrusadePanel'
import { useChangeSetup, useSetup } from '../SetupProvider'

/** Only shown for an army of a Crusade force. */
export function CrusadeSection() {
  const change = useChangeSetup()
  const { force, army, value, linked, locked } = useSetup(({ crusade, choices, battle }) => ({
    force: crusade?.force,
    army: crusade?.army,
    value: choices.crusadeGame,
    // False if the opponent plays their Crusade on paper, since their phone then sends no Crusade points.
    linked: choices.linkedCode !== undefined && theirCrusadePoints(choices.opponentArmy) !== undefined,
    locked: battle !== null,
  }))
  if (!force || !army || !value) return null
  return (
    <CrusadePanel
      setup={{ force, army }}
      value={value}
      onChange={(crusadeGame) => change({ crusadeGame })}
      linked={linked}
      locked={locked}
    />
  )
}
