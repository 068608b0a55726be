import { useState } from 'react'
import { AccentButton } from '@/ui/AccentButton'
import { Text } from '@/ui/Text'
import { ApprovalSheet } from './link/Approval'
import { LinkState } from './link/LinkState'

const REQUEST = {
  id: 'rq-1',
  kind: 'rewind',
  title: 'Back to the Movement Phase',
  from: 'Bo',
  lines: ['Round 2, your turn', 'Nothing that was scored is lost'],
} as const

/** What two linked phones tell each other's players. */
export function BattleLinks() {
  const [asked, setAsked] = useState(false)
  const [answer, setAnswer] = useState('none')
  const link = { oppName: 'Bo', reconnect: () => setAnswer('reconnect'), goSolo: () => setAnswer('solo') }
  return (
    <>
      <LinkState {...link} connected relinking={false} />
      <LinkState {...link} connected={false} relinking />
      <LinkState {...link} connected={false} relinking={false} />
      <AccentButton title="Ask" onPress={() => setAsked(true)} />
      <ApprovalSheet
        request={asked ? REQUEST : undefined}
        onAnswer={(approved) => {
          setAnswer(approved ? 'approved' : 'declined')
          setAsked(false)
        }}
      />
      <Text testID="answer">{answer}</Text>
    </>
  )
}
