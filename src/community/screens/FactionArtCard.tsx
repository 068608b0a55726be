/*
 * Lays a card's content over optional faction art. The art fills the right 60% of the panel, under
 * a gradient that runs from the solid surface colour at its left edge to 55% opacity at the right,
 * so the picture has no hard edge beside the text.
 */
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { CoverImage, type CoverSource } from '@/ui/CoverImage'
import { Panel } from '@/ui/Panel'
import { ThemedGradient } from '@/ui/ThemedGradient'

interface HeroCardProps {
  accent: string
  art?: CoverSource
  children: ReactNode
  testID?: string
}

/** Presents a player or a club, on top of the art of their faction. */
export function FactionArtCard({ accent, art, children, testID }: HeroCardProps) {
  useThemeRepaint()
  const { surface } = Palette
  return (
    <Panel accent accentColor={accent} padded={false} testID={testID}>
      {art && (
        <View style={styles.art}>
          <CoverImage source={art} style={StyleSheet.absoluteFill} />
          <ThemedGradient
            colors={[surface, hexToRgba(surface, 0.55)]}
            start={{ x: 0, y: 0 }}
            end={{ x: 1, y: 0 }}
            style={StyleSheet.absoluteFill}
          />
        </View>
      )}
      <View style={styles.body}>{children}</View>
    </Panel>
  )
}

/**
 * The art is positioned absolutely, so the content alone sets the card's height. Without pointer
 * events, the art can't catch taps.
 */
const styles = themedSheet(() => ({
  art: { position: 'absolute', top: 0, bottom: 0, right: 0, width: '60%', pointerEvents: 'none' },
  body: { gap: Spacing.two, padding: Spacing.three, alignItems: 'flex-start' },
}))
