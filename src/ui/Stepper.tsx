import { tr } from '@/i18n/tr'
import { StepControl } from './StepControl'

interface StepperProps {
  value: number
  min: number
  max: number
  /** What is counted, for screen readers. */
  name: string
  small?: boolean
  onChange: (value: number) => void
}

/** Counts something up and down within its bounds. */
export const Stepper = ({ value, min, max, name, small, onChange }: StepperProps) => (
  <StepControl
    bare
    compact={small}
    value={value}
    label={{ minus: tr('Fewer {name}', { name }), plus: tr('More {name}', { name }) }}
    onMinus={value > min ? () => onChange(value - 1) : undefined}
    onPlus={value < max ? () => onChange(value + 1) : undefined}
  />
)
