import { createContext, useContext, useEffect, useMemo, useState } from 'react'
import type { FieldTarget } from '#core/contract/app-routes.ts'
import { fieldTarget } from '#core/messages/findings/finding-places.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { placeOf } from '#core/validation/packages/place-of.ts'
import type { UserDataFinding } from '#core/validation/resources/user-data-findings.ts'
import type { ValidationCode } from '#core/values/errors/validation-code.ts'
import type { Severity } from '#ui/kit/status/status-tokens.ts'
import { fieldKey, isWithinField } from './finding-targets.ts'

/** A finding in words, at the field where it is mended. */
export type FieldFinding = {
  readonly key: string
  readonly severity: Severity
  readonly message: string
  readonly field: FieldTarget
}

/** The same object until what is found changes. */
export const FieldFindingsContext = createContext<readonly FieldFinding[]>([])

export function fieldOfFinding(finding: Finding): FieldTarget | undefined {
  const named = fieldTarget(placeOf(finding).inside)
  const path = named === undefined && finding.family === 'userData' ? playerDataField(finding.source) : undefined
  return path === undefined ? named : { path }
}

const EXISTENCE_CODES: ReadonlySet<unknown> = new Set([
  'existencePropertyNotFound',
  'existencePropertyNotBool',
  'userDataBinding.existenceMountMissing',
] satisfies ValidationCode[])

/** What is wrong with player data may stand at a choice that is no field of the record. */
function playerDataField(source: UserDataFinding): string | undefined {
  switch (source.kind) {
    case 'validationRefused':
      return 'code' in source.refusal && EXISTENCE_CODES.has(source.refusal.code) ? 'existencePropertyId' : undefined
    case 'masterLink':
      return 'linkedMasterResourceId'
    case 'mountsUnresolved':
      return source.ownMount ? 'ownMountPath' : source.parameterNames[0]
    case 'arrayMembershipUnadopted':
      return source.membership.flags[0]
    default:
      return undefined
  }
}

const TYPING_PAUSE_MS = 500

type FieldFindings = {
  readonly findings: readonly FieldFinding[]
  /** Told by the row when the focus comes into it and leaves it. */
  readonly setTyping: (isTyping: boolean) => void
}

/**
 * What is wrong at a field, with all that stands inside it unless that has rows of its own. What is new appears only when
 * the field is left or nobody types, and what is mended goes at once.
 */
export function useFieldFindings(field: FieldTarget, hasRowsInside: boolean): FieldFindings {
  const all = useContext(FieldFindingsContext)
  const key = fieldKey(field)
  const present = useMemo(
    () =>
      all.filter((finding) =>
        hasRowsInside ? fieldKey(finding.field) === key : isWithinField(finding.field, readKey(key)),
      ),
    [all, key, hasRowsInside],
  )
  /** Those that may be shown while the field has the focus. */
  const [known, setKnown] = useState<ReadonlySet<string>>()
  const isNew = known !== undefined && present.some((finding) => !known.has(finding.key))
  useEffect(() => {
    if (!isNew) return
    const timer = setTimeout(() => setKnown(keysOf(present)), TYPING_PAUSE_MS)
    return () => clearTimeout(timer)
  }, [isNew, present])
  return {
    findings: known === undefined ? present : present.filter((finding) => known.has(finding.key)),
    setTyping: (isTyping) => setKnown(isTyping ? keysOf(present) : undefined),
  }
}

const keysOf = (findings: readonly FieldFinding[]): ReadonlySet<string> => new Set(findings.map(({ key }) => key))

function readKey(key: string): FieldTarget {
  const [scope = '', path = ''] = key.split('|')
  return { scope, path }
}
