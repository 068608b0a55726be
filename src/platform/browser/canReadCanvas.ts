/**
 * Whether the browser lets pages read what they have drawn. A Firefox set to resist fingerprinting returns stripes
 * instead.
 */
export function canReadCanvas(): boolean {
  const context = document.createElement('canvas').getContext('2d')
  context?.fillRect(0, 0, 9, 9)
  const black = context?.getImageData(0, 0, 9, 9).data
  // Allow small differences: some browsers change the pixels, but too little for anybody to see.
  return black?.every((value, at) => at % 4 === 3 || value < 9) ?? false
}
