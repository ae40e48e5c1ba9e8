/*
 * Names the failure to read a package's rows and tells expansion failures apart from other errors
 * by their kind.
 */
import type { ExpansionFailure } from '#core/deploy/expansion/binding-expansion.ts'
import type { BuildRefusalError } from '#core/deploy/master-data/build-errors.ts'
import type { ScopedResolverResult } from '#core/deploy/rows/deploy-instance-resolver.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'

/** Why the rows of a package cannot be read at all. */
export type UnreadableRows = Extract<ScopedResolverResult, { readonly kind: 'failure' }>

/**
 * The compiler does not compare this list of kinds with ExpansionFailure, so the two have to be
 * kept in step by hand.
 */
export const isExpansionFailure = (error: BuildRefusalError | ApplicationError): error is ExpansionFailure =>
  error.kind === 'nonLocalMountPath' || error.kind === 'ownedSourceUnresolved' || error.kind === 'rowSourceUnresolved'
