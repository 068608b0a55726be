/** Parts of react-native-web that its main entry doesn't export. */
declare module 'react-native-web/dist/exports/View' {
  const View: (props: Record<string, unknown>) => React.ReactElement
  export default View
}

declare module 'react-native-web/dist/exports/Text' {
  const Text: (props: Record<string, unknown>) => React.ReactElement
  export default Text
}

declare module 'react-native-web/dist/exports/Text/TextAncestorContext' {
  const TextAncestorContext: React.Context<boolean>
  export default TextAncestorContext
}

declare module 'react-native-web/dist/modules/AccessibilityUtil' {
  const AccessibilityUtil: {
    propsToAccessibilityComponent(props: object): string | undefined
    propsToAriaRole(props: object): string | undefined
  }
  export default AccessibilityUtil
}

declare module 'react-native-web/dist/modules/useResponderEvents/ResponderSystem' {
  export function attachListeners(): void
  export function addNode(id: unknown, node: Element, config: object): void
  export function removeNode(id: unknown): void
}
