import { useEffect, useRef, useState } from 'react'
import { cutText } from '@/i18n/cutText'
import { TextField, type TextFieldProps } from '@/ui/TextField'
import { LONGEST_NAME, shortName } from '@/w40k/lists/modelNames'

interface NameFieldProps extends Pick<TextFieldProps, 'label' | 'accessibilityLabel' | 'placeholder'> {
  name: string
  locked: boolean
  autoFocus?: boolean
  /** Gets the new name when the player is done with it; an empty one takes it away. */
  onName: (name: string) => void
}

/** A name that a player gives; another one from elsewhere, as by undo, takes the place of what stands in the line. */
export function NameField(props: NameFieldProps) {
  return <NameLine key={props.name} {...props} />
}

function NameLine({ name, locked, onName, ...field }: NameFieldProps) {
  const [draft, setDraft] = useState(name)
  const typing = useRef({ draft: name, kept: name, onName })
  typing.current.onName = onName
  // The unit may be closed over a line that is still being typed in.
  useEffect(
    () => () => {
      keep(typing.current)
    },
    [],
  )
  return (
    <TextField
      {...field}
      editable={!locked}
      returnKeyType="done"
      value={draft}
      onChangeText={(text) => {
        const next = cutText(text, LONGEST_NAME)
        typing.current.draft = next
        setDraft(next)
      }}
      onBlur={() => {
        const kept = keep(typing.current)
        typing.current.draft = kept
        setDraft(kept)
      }}
    />
  )
}

interface Typing {
  draft: string
  kept: string
  onName: (name: string) => void
}

function keep(typing: Typing): string {
  const next = shortName(typing.draft)
  if (next === typing.kept) return next
  typing.kept = next
  typing.onName(next)
  return next
}
