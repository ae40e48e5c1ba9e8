/** These mean something to Unity or to version control, wherever they lie: scripts below "Editor" are not in the game. */
export const isSpecialFolder = (name: string): boolean =>
  /^(?:editor|resources|plugins|gizmos|streamingassets|cvs)$/i.test(name)
