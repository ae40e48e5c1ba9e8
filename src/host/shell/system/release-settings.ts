import type { Language } from '#core/messages/language.ts'
import type { VersionSource } from './update-check.ts'

/** Settings of the build: where newer releases are announced, and where a user gets them. */
export const RELEASE_SETTINGS: ReleaseSettings = {
  versionSource: { kind: 'disabled' },
  downloadPages: {},
}

type ReleaseSettings = {
  readonly versionSource: VersionSource
  /** https addresses. */
  readonly downloadPages: Readonly<Partial<Record<Language, string>>>
}
