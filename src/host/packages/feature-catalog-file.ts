/*
 * Finds what is bundled in the features folder: the catalog as text with a revision, and the
 * folder of a single feature. Nothing is kept between calls, so each one looks at the disk again.
 * A catalog that cannot be read gives a failure reply with its path and cause.
 */
import { createHash } from 'node:crypto'
import { join } from 'node:path'
import type { FeatureCatalogReply } from '#core/contract/package-channels.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { validateFileName } from '#core/values/names/file-name.ts'
import { statusOf } from '#host/files/guarded-file.ts'
import { readRegularFile } from '#host/files/regular-file.ts'

/**
 * 16 MiB, or 16,777,216 bytes.
 */
const MAX_CATALOG_BYTES = 16 * 1024 * 1024

/** The features that ship with the application, and what their catalog says. */
export const featuresDirIn = (applicationRoot: string): string => join(applicationRoot, 'features')

/** Its revision changes with every byte. */
export function readFeatureCatalog(featuresDir: string): FeatureCatalogReply {
  const path = join(featuresDir, 'catalog.json')
  try {
    const file = readRegularFile(path, MAX_CATALOG_BYTES)
    if (file.kind === 'failure') return unreadable(path, 'it must be a bounded regular file')
    const { bytes } = file.value
    // Hashes the raw bytes, because decoding drops a leading byte order mark and replaces
    // malformed sequences, so different files can give the same text.
    const revision = createHash('sha256').update(bytes).digest('hex')
    return { kind: 'success', document: new TextDecoder().decode(bytes), revision }
  } catch (error) {
    return unreadable(path, errorText(error))
  }
}

const unreadable = (path: string, cause: string): FeatureCatalogReply => ({
  kind: 'failure',
  error: { message: `The feature catalog ${path} could not be read: ${cause}` },
})

/** Nothing when no feature of that id ships with the application. */
export function findBundledFeature(
  featuresDir: string,
  featureId: string,
): { readonly packagesDir: string; readonly directoryName: string } | undefined {
  // The id becomes part of a path below, so it must first pass as a file name.
  if (validateFileName(featureId).kind === 'failure') return undefined
  const packagesDir = join(featuresDir, 'packages')
  // A plain file of that name counts as no feature, just like a missing entry.
  return statusOf(join(packagesDir, featureId))?.isDirectory() ? { packagesDir, directoryName: featureId } : undefined
}
