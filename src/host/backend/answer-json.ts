export type AnswerRecord = Readonly<Record<string, unknown>>

export function isRecord(value: unknown): value is AnswerRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** Members of an answer; none when the answer is no record. */
export function answerRecord(answer: unknown): AnswerRecord {
  return isRecord(answer) ? answer : {}
}

/** A member that is text; null, an empty text and anything else read as absent. */
export function textMember(record: AnswerRecord, name: string): string | undefined {
  const value = record[name]
  return typeof value === 'string' && value !== '' ? value : undefined
}
