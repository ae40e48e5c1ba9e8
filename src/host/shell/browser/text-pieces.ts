/**
 * A single message of some 100 MB would end the browser or its page, and a large one holds up all that the window draws,
 * so that long texts leave the page in pieces, each behind a sign that says whether more follow. No piece ends inside a
 * surrogate pair, which would not survive the way.
 * The page runs this function from its source: it must use nothing from outside.
 */
export function piecesOf(text: string): string[] {
  const pieceLength = 250_000
  const pieces: string[] = []
  let start = 0
  while (text.length - start > pieceLength) {
    const last = text.charCodeAt(start + pieceLength - 1)
    const end = start + pieceLength - (last >= 0xd800 && last <= 0xdbff ? 1 : 0)
    pieces.push(`+${text.slice(start, end)}`)
    start = end
  }
  pieces.push(`.${text.slice(start)}`)
  return pieces
}
