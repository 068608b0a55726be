import { tr } from '@/i18n/tr'
import { ComingLater } from '@/shell/ComingLater'

export default function GlossaryScreen() {
  return <ComingLater title={tr('Glossary')} />
}
