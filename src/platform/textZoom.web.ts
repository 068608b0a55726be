const PROBE_PX = 100

let probe: HTMLElement | undefined
let zoom = 1

function measure() {
  zoom = probe!.offsetHeight / PROBE_PX || 1
}

/** How much larger than requested the browser draws texts: 2 if the user has set the text size to 200 %. */
export function textZoom(): number {
  if (!probe) {
    probe = document.createElement('div')
    probe.ariaHidden = 'true'
    probe.style.cssText = `position: fixed; visibility: hidden; font-size: ${PROBE_PX}px; line-height: 1`
    // Makes the probe one line high, without any text.
    probe.append(document.createElement('br'))
    document.body.append(probe)
    measure()
    new ResizeObserver(measure).observe(probe)
  }
  return zoom
}
