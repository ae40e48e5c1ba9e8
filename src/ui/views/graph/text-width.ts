const widths = new Map<string, number>()
let context: CanvasRenderingContext2D | null | undefined

/** In pixels, as the window draws it; `font` as in a style, without the family. Remembered by text. */
export function textWidth(text: string, font = '13px'): number {
  const key = `${font} ${text}`
  const known = widths.get(key)
  if (known !== undefined) return known
  context ??= document.createElement('canvas').getContext('2d')
  if (context === null) return text.length * 8
  context.font = `${font} ${getComputedStyle(document.body).fontFamily}`
  const width = Math.ceil(context.measureText(text).width)
  widths.set(key, width)
  return width
}
