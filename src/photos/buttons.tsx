import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPage, Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { BannerButton } from '@/ui/BannerButton'
import type { ArtButtonProps } from '@/ui/factionArt'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import { PhotoChooser, type PhotoChooserProps } from './PhotoChooser'

// Buttons that lead to the player's own pictures, each with the sheets that it opens.

/** Button for the picture of a unit. */
export function AddPhotoButton(props: PhotoChooserProps) {
  const { faction } = useFactionTheme()
  const accent = accentOnPage(faction.accent)
  return (
    <PhotoChooser {...props}>
      {(way, hasPhoto) => (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={
            hasPhoto ? tr('Change your photo of this model') : tr('Add your photo of this model')
          }
          hitSlop={8}
          {...way}
          style={({ pressed }) => [
            styles.add,
            { borderColor: hexToRgba(accent, 0.4) },
            pressed && { backgroundColor: hexToRgba(accent, 0.14) },
          ]}
        >
          <Icon name="camera" size={14} color={accent} />
          <Text variant="label" color={accent}>
            {hasPhoto ? tr('PHOTO') : tr('ADD PHOTO')}
          </Text>
        </Pressable>
      )}
    </PhotoChooser>
  )
}

interface BannerPhotoButtonProps extends PhotoChooserProps {
  label: (hasPhoto: boolean) => string
  /** Whether the banner shows a picture. */
  onArt: boolean
}

/** Button at the right end of a page's banner, for the picture that the banner shows. */
export const BannerPhotoButton = ({ label, onArt, ...chooser }: BannerPhotoButtonProps) => (
  <PhotoChooser {...chooser}>
    {(way, hasPhoto) => <BannerButton icon="camera" label={label(hasPhoto)} onArt={onArt} {...way} />}
  </PhotoChooser>
)

export const artButtonLabel = (name: string) => (hasPhoto: boolean) =>
  hasPhoto ? tr('Your art for {name}', { name }) : tr('Use your own art for {name}', { name })

/** Button in the corner of a banner, to choose the banner's picture. */
export const ArtButton = ({ artKey, title, tint, tintBright, onArt }: ArtButtonProps) => (
  <PhotoChooser photoKey={artKey} title={title}>
    {(way, hasPhoto) => (
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={artButtonLabel(title)(hasPhoto)}
        hitSlop={10}
        {...way}
        style={({ pressed }) => [
          styles.art,
          { borderColor: hexToRgba(tint, 0.65) },
          onArt && styles.onArt,
          pressed && styles.pressed,
        ]}
      >
        <Icon name="camera" size={14} color={onArt ? Palette.onArt : tintBright} />
      </Pressable>
    )}
  </PhotoChooser>
)

const styles = themedSheet(() => ({
  add: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: 6,
    paddingVertical: 5,
    paddingHorizontal: Spacing.two,
    borderWidth: 1,
    borderRadius: Radius.sm,
  },
  art: {
    position: 'absolute',
    right: Spacing.two,
    bottom: Spacing.two,
    width: 30,
    height: 30,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: Radius.pill,
  },
  onArt: { backgroundColor: hexToRgba(Palette.scrim, 0.62) },
  pressed: { backgroundColor: Palette.surfaceHigh },
}))
