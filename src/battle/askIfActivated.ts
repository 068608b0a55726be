import { tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'

interface Question {
  eyebrow: string
  title: string
  onYes: () => void
}

/** Asks whether an enemy that fell had already activated: if so, the others keep all their activations. */
export const askIfActivated = ({ eyebrow, title, onYes }: Question): void =>
  confirm({
    eyebrow,
    title,
    message: tr('Also say yes if it fell during its own activation.'),
    buttons: [
      { text: tr('No'), style: 'cancel' },
      { text: tr('Yes'), onPress: onYes },
    ],
  })
