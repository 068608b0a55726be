/** What the components here need to know about the page around them. */
export interface PageNavigation {
  isFocused(): boolean
  addListener(event: 'focus' | 'blur', listener: () => void): () => void
}

/**
 * Finds the component that has to show a request, such as a question to the player: the host on the page in front. A
 * host outside all pages counts as in front.
 */
export function createHostStack<Deliver>() {
  let hosts: { deliver: Deliver; navigation?: PageNavigation }[] = []
  return {
    /** Adds a host: `deliver` shows a dialog on the host's page. Returns the function that removes the host. */
    follow(deliver: Deliver, navigation?: PageNavigation): () => void {
      const host = { deliver, navigation }
      hosts = [...hosts, host]
      return () => {
        hosts = hosts.filter((other) => other !== host)
      }
    },
    top(): Deliver | undefined {
      return hosts.filter(({ navigation }) => !navigation || navigation.isFocused()).at(-1)?.deliver
    },
  }
}
