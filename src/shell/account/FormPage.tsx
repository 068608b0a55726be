import type { ReactNode } from 'react'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Brand, Form } from './controls'

interface FormPageProps {
  title: string
  /** Title of the panel that holds the form. */
  heading: string
  children: ReactNode
  footer?: ReactNode
}

/** A page with a single form. */
export function FormPage({ title, heading, children, footer }: FormPageProps) {
  return (
    <Screen>
      <ScreenHeader title={title} />
      <Brand />
      <Panel accent title={heading}>
        <Form>{children}</Form>
      </Panel>
      {footer}
    </Screen>
  )
}
