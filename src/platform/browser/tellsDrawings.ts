/** A Firefox that is set to hide its device from pages gives them stripes in place of what they have drawn. */
export function tellsDrawings(): boolean {
  const context = document.createElement('canvas').getContext('2d')
  context?.fillRect(0, 0, 9, 9)
  const black = context?.getImageData(0, 0, 9, 9).data
  // Others change it by less than anybody sees.
  return black?.every((value, at) => at % 4 === 3 || value < 9) ?? false
}
