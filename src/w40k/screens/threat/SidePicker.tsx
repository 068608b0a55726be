import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { useVisibleUntilFaded } from '@/ui/FadingLayer'
import { OptionPicker } from '@/ui/OptionPicker'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { listOfSide, type PickerKind, type SideInfo, sidePickerContent } from './options'
import type { SideSetupPatch } from './patches'
import { UnitPreview } from './UnitPreview'

interface SidePickerProps {
  open: boolean
  kind: PickerKind
  asked: SideInfo
  onClose: () => void
  onPatch: (patch: SideSetupPatch) => void
}

/** The sheet for one choice about a side, such as its faction. */
export const SidePicker = (props: SidePickerProps) =>
  useVisibleUntilFaded(props.open) ? <OpenPicker {...props} /> : null

function OpenPicker({ open, kind, asked, onClose, onPatch }: SidePickerProps) {
  const { accent } = useFactionTheme().faction
  const preview = useSheetController<string>()
  const { pick, ...choice } = sidePickerContent(kind, asked)
  const onPick = (key: string) => {
    const patch = pick(key)
    if (patch) onPatch(patch)
    if (!choice.several) onClose()
  }
  return (
    <>
      <OptionPicker
        {...choice}
        visible={open}
        onClose={onClose}
        eyebrow={tr('Threat Range')}
        accent={accent}
        onPick={onPick}
        info={
          kind === 'listUnit'
            ? { label: (name) => tr('Details of {name}', { name }), way: preview.way }
            : undefined
        }
      />
      <SheetHost of={preview}>
        {(uid, isOpen) => (
          <UnitPreview
            list={listOfSide(asked)}
            uid={open && isOpen ? uid : undefined}
            onClose={preview.close}
          />
        )}
      </SheetHost>
    </>
  )
}
