/*
 * Shows the link display in three states and the approval sheet, with fixed data in place of a
 * linked phone. Each callback writes a word into one shared state, which the text at the bottom
 * displays, so the outcome of a tap can be read from the screen.
 */
import { useState } from 'react'
import { AccentButton } from '@/ui/AccentButton'
import { Text } from '@/ui/Text'
import { ApprovalSheet } from './link/Approval'
import { LinkState, showLostLinkOptions } from './link/LinkState'

const REQUEST = {
  id: 'rq-1',
  kind: 'rewind',
  title: 'Back to the Movement Phase',
  from: 'Bo',
  lines: ['Round 2, your turn', 'Nothing that was scored is lost'],
} as const

/**
 * In order: connected, trying to connect again, and disconnected with no attempt running.
 */
const LINKS = [
  { connected: true, relinking: false },
  { connected: false, relinking: true },
  { connected: false, relinking: false },
]

/** The link state and the approval request that two linked phones show their players. */
export function LinkedBattleSamples() {
  const [asked, setAsked] = useState(false)
  const [answer, setAnswer] = useState('none')
  // The callbacks for the options of a lost link. Each sample adds its own state to them when its
  // options are opened.
  const link = { oppName: 'Bo', reconnect: () => setAnswer('reconnect'), goSolo: () => setAnswer('solo') }
  return (
    <>
      {LINKS.map((state, at) => (
        <LinkState
          key={at}
          {...state}
          oppName="Bo"
          onOptions={() => showLostLinkOptions({ ...link, ...state })}
        />
      ))}
      <AccentButton title="Ask" onPress={() => setAsked(true)} />
      <ApprovalSheet
        request={asked ? REQUEST : undefined}
        onAnswer={(approved) => {
          setAnswer(approved ? 'approved' : 'declined')
          // Takes the request away, which closes the sheet; it has no other way to close.
          setAsked(false)
        }}
      />
      <Text testID="answer">{answer}</Text>
    </>
  )
}
