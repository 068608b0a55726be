const PROBE_PX = 100

let probe: HTMLElement | undefined
let zoom = 1

function measure() {
  zoom = probe!.offsetHeight / PROBE_PX || 1
}

/** How much larger than asked the browser draws texts: 2 where its user has set their size to 200 %. */
export function textZoom(): number {
  if (!probe) {
    probe = document.createElement('div')
    probe.ariaHidden = 'true'
    probe.style.cssText = `position: fixed; visibility: hidden; font-size: ${PROBE_PX}px; line-height: 1`
    // It is as high as a line, and says nothing.
    probe.append(document.createElement('br'))
    document.body.append(probe)
    measure()
    new ResizeObserver(measure).observe(probe)
  }
  return zoom
}
