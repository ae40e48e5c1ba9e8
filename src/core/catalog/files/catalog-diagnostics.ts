/*
 * Turns findings about the catalog into diagnostics that name the file to edit. Missing models
 * become warnings, one per action, while services that do not fit together become errors. Tables
 * keyed by action kind supply the file, code and wording, so both kinds of action share the same
 * code.
 */
import type { AssemblyFailure } from '#core/catalog/catalog.ts'
import type { ModelCollection } from '#core/catalog/models/model-collection.ts'
import { assertNever } from '#core/values/invariant.ts'
import { KvxActionName, type KvxModelName, KvxServiceName } from '#core/values/names/catalog-names.ts'
import { CatalogDiagnostic } from './catalog-diagnostic.ts'
import { ACTIONS, BIND, SERVICES_FILE_NAME, servicePath, TRANSACTIONS } from './service-files.ts'

type ActionKind = 'transaction' | 'operation'

const ACTION_FILES = { transaction: TRANSACTIONS, operation: ACTIONS } as const

/**
 * The kinds have separate codes, so that a reader of diagnostics can tell them apart without
 * parsing the message.
 */
const MISSING_MODEL = {
  transaction: { code: 'catalog.actionModelNotFound', subject: 'Action' },
  operation: { code: 'catalog.operationActionModelNotFound', subject: 'Operation action' },
} as const

/** An action whose model is missing stays in the catalog, with a warning. */
export function collectMissingActionModelDiagnostics({
  entries,
  models,
  serviceName,
  kind,
}: {
  /**
   * Asks for just the two fields it reads, so both transaction and operation entries fit.
   */
  readonly entries: readonly { readonly action: KvxActionName; readonly model: KvxModelName }[]
  readonly models: ModelCollection
  readonly serviceName: KvxServiceName
  readonly kind: ActionKind
}): CatalogDiagnostic[] {
  const { code, subject } = MISSING_MODEL[kind]
  // Two actions that refer to the same missing model give two warnings, since each entry has to be
  // corrected.
  return entries
    .filter(({ model }) => !models.has(model))
    .map(({ action, model }) =>
      CatalogDiagnostic.of({
        code,
        severity: 'warning',
        message: `${subject} "${action}" references model "${model}" which does not exist in service "${serviceName}"`,
        location: servicePath(serviceName, ACTION_FILES[kind]),
      }),
    )
}

export function assemblyFailureDiagnostic(failure: AssemblyFailure): CatalogDiagnostic {
  // The code follows from the failure's kind, as in "catalog.duplicateService"; renaming a kind
  // therefore changes the code that users see.
  const code = `catalog.${failure.kind}` as const
  const severity = 'error'
  switch (failure.kind) {
    case 'duplicateService': {
      const message = `Service "${failure.name}" is declared more than once. Catalog assembly aborted.`
      // A duplicate is a matter of the service list, so the location is that file and not one in a
      // service's folder.
      return CatalogDiagnostic.of({ code, severity, message, location: SERVICES_FILE_NAME })
    }
    case 'conflictingLoaderDefault': {
      const { service, model, parameterName, loaderClasses } = failure
      // Loaders A and B with different defaults for orderBy on Progress give "Bind loaders A and B
      // disagree on the default for Progress.orderBy."
      const message = `Bind loaders ${loaderClasses.join(' and ')} disagree on the default for ${model}.${parameterName}.`
      return CatalogDiagnostic.of({ code, severity, message, location: servicePath(service, BIND) })
    }
    case 'actionServiceMismatch': {
      const { name, service, actionKind } = failure
      const file = ACTION_FILES[actionKind]
      // The prefix shows where the action would belong, so the message can offer both ways out:
      // moving it to that service's file of the same kind, or renaming it for the service that
      // lists it.
      const prefix = KvxActionName.sdkServiceName(name)
      const message =
        `Catalog ${actionKind} action "${name}" is listed by service "${service}", ` +
        `but its prefix "${prefix}" names service "${KvxServiceName.fromSdkName(prefix)}". ` +
        `Move it to that service's ${file.fileName}, ` +
        `or rename it with the "${KvxServiceName.sdkName(service)}:" prefix. Catalog assembly aborted.`
      return CatalogDiagnostic.of({ code, severity, message, location: servicePath(service, file) })
    }
    default:
      // Makes a new kind of failure a type error here until it has a case of its own.
      return assertNever(failure)
  }
}
