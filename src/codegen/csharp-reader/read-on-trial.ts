import { readDocumentFacts } from './document-facts.ts'
import { createCSharpSyntaxReader } from './syntax-reader.ts'
import type { TrialRequest } from './trial-reading.ts'

/** What the worker does: it tells once that it has loaded, and then of each text that it has read. */
export async function readOnTrial({ assets, texts }: TrialRequest, tell: () => void): Promise<void> {
  const created = await createCSharpSyntaxReader(assets)
  if (created.kind === 'failure') throw new Error(created.error.message)
  tell()
  for (const content of texts) {
    readDocumentFacts({ fileName: '', content, owner: { kind: 'shared' } }, created.value)
    // A text can end the reader, which then reads no other one either.
    if (created.value.read('', () => true).kind === 'failure') return
    tell()
  }
}
