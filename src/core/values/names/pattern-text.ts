/** Source of a regular expression that matches exactly the text. */
export const patternOfText = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|]/g, String.raw`\$&`)
