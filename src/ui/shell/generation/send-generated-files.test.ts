import { expect, test } from 'vitest'
import type { GeneratedFileEntry, GeneratedFilesReply } from '#core/contract/unity-channels.ts'
import { textHash } from '#core/values/names/text-hash.ts'
import { sendGeneratedFiles } from './send-generated-files.ts'

const fileOf = (fileName: string, content: string) => ({
  fileName,
  guid: '0'.repeat(32),
  file: { fileName, content, owner: { kind: 'shared' as const } },
})

/** A host with the texts of earlier runs. */
function hostWith(known: readonly string[] = [], keeps = true) {
  const texts = new Set(known.map(textHash))
  const log: string[] = []
  return {
    log,
    offer: (offered: readonly string[]) => {
      log.push(`offer ${offered.length}`)
      if (keeps) for (const text of offered) texts.add(textHash(text))
      return Promise.resolve()
    },
    write: (files: readonly GeneratedFileEntry[]): Promise<GeneratedFilesReply> => {
      log.push('write')
      const hashes = files.map(({ hash }) => hash).filter((hash) => !texts.has(hash))
      if (hashes.length > 0) return Promise.resolve({ kind: 'textsNeeded', hashes })
      return Promise.resolve({ kind: 'cancelled' })
    },
  }
}

test('only the texts that the folder lacks cross', async () => {
  const host = hostWith(['a'])
  await sendGeneratedFiles([fileOf('A.cs', 'a'), fileOf('B.cs', 'b')], host)
  expect(host.log).toEqual(['write', 'offer 1', 'write'])
})

test('what is new since the last write crosses before the host has read the folder', async () => {
  const host = hostWith(['a'])
  const written = fileOf('A.cs', 'a')
  await sendGeneratedFiles([written], host)
  await sendGeneratedFiles([written, fileOf('B.cs', 'b')], host)
  expect(host.log).toEqual(['write', 'offer 1', 'write'])
})

test('long texts cross in several requests', async () => {
  const host = hostWith()
  const files = ['a', 'b', 'c'].map((letter) => fileOf(`${letter}.cs`, letter.repeat(900_000)))
  await sendGeneratedFiles(files, host)
  expect(host.log).toEqual(['write', 'offer 2', 'offer 1', 'write'])
})

test('a host that keeps no texts is not asked forever', async () => {
  const host = hostWith([], false)
  await expect(sendGeneratedFiles([fileOf('A.cs', 'a')], host)).rejects.toThrow()
  expect(host.log).toEqual(['write', 'offer 1', 'write'])
})
