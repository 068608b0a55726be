import type { ReactNode } from 'react'
import { tr } from '@/i18n/tr'
import { Field } from '@/ui/Field'
import { Labelled } from '@/ui/Labelled'

interface OpponentFieldsProps {
  opponent: string
  scenario: string
  onOpponent: (text: string) => void
  onScenario: (text: string) => void
  /** Shown between the two fields. */
  children?: ReactNode
}

/** Fields for the opponent and the scenario of a battle. */
export const OpponentFields = (props: OpponentFieldsProps) => (
  <>
    <Field
      label={tr('Opponent')}
      placeholder={tr('Their gang or name')}
      value={props.opponent}
      onChangeText={props.onOpponent}
    />
    {props.children}
    <Labelled tone="muted" label={tr('Scenario')}>
      <Field
        label={tr('Scenario')}
        placeholder={tr('Optional')}
        value={props.scenario}
        onChangeText={props.onScenario}
      />
    </Labelled>
  </>
)
