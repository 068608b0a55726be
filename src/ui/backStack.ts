import { onSystemBack } from '@/platform/systemBack'

const layers: { goBack: () => void }[] = []
let stopListening: (() => void) | undefined

/** Hands the system's back action to the layer that opened last. */
export function goBack(): void {
  layers.at(-1)?.goBack()
}

/** A layer asks for the back action while it shows; the returned function ends that. */
export function takeBack(action: () => void): () => void {
  const layer = { goBack: action }
  layers.push(layer)
  stopListening ??= onSystemBack(goBack)
  return () => {
    layers.splice(layers.indexOf(layer), 1)
    if (layers.length > 0) return
    stopListening?.()
    stopListening = undefined
  }
}
