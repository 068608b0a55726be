import { useEffect, useRef, useState } from 'react'
import type { DocumentViewProps } from './DocumentView'
import { useMarkNetworkBusy } from './networkIdle'

/** Shows an HTML document in its full height. No script runs in it. */
export function DocumentView({ title, write, children, testID }: DocumentViewProps) {
  const [written, setWritten] = useState<{ html?: string }>()
  const [height, setHeight] = useState(0)
  const stop = useRef(() => {})
  useMarkNetworkBusy(!written)
  useEffect(() => {
    let wanted = true
    write().then(
      (html) => wanted && setWritten({ html }),
      () => wanted && setWritten({}),
    )
    return () => {
      wanted = false
      stop.current()
    }
  }, [write])
  if (!written) return null
  if (written.html === undefined) return children
  return (
    <iframe
      title={title}
      data-testid={testID}
      sandbox="allow-same-origin"
      srcDoc={written.html}
      style={{ width: '100%', height, border: 0 }}
      onLoad={({ currentTarget }) => {
        const page = currentTarget.contentDocument?.body
        if (!page) return
        const watch = new ResizeObserver(() => setHeight(page.scrollHeight))
        watch.observe(page)
        stop.current()
        stop.current = () => watch.disconnect()
      }}
    />
  )
}
