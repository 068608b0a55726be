import type { ReactNode } from 'react'
import { tr, trn } from '@/i18n/tr'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Text } from '@/ui/Text'
import { gangs, useNecromunda } from '../../lists/gangs'

/** Wraps all pages of Necromunda. Loads the player's gangs, and tells the player if one was changed on two devices. */
export const NecromundaSection = ({ children }: { children: ReactNode }) => (
  <>
    {children}
    <TwoVersions />
  </>
)

/** Tells the player which gangs were changed on two devices at once, so that both versions were kept. */
function TwoVersions() {
  const names = useNecromunda(({ setApart }) => setApart)
  return (
    <CrusadeSheet
      visible={names.length > 0}
      onClose={gangs.ackSetApart}
      eyebrow={tr('YOUR DEVICES')}
      icon="rosters"
      title={tr('Changed On Two Devices')}
      caption={trn(
        names.length,
        'Two of your devices changed the same gang, or one of them deleted it. The newest change counts, and the other version is kept as a gang of its own:',
        'Two of your devices changed the same gangs, or one of them deleted them. The newest changes count, and the other versions are kept as gangs of their own:',
      )}
    >
      {names.map((name, at) => (
        <Text key={at}>{name}</Text>
      ))}
    </CrusadeSheet>
  )
}
