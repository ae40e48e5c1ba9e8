/*
 * Decides whether a page draws its picture or shows a message, asking in a fixed order: the
 * project data first, then whether there is anything to draw, then the layout. The first obstacle
 * wins, so a failed source is reported even when a layout is ready.
 */
import type { GraphLayoutState } from './use-graph-layout.ts'

/** What stands in place of the picture. */
export type GraphViewState = {
  readonly kind: 'empty' | 'loading' | 'error'
  readonly message: string
  readonly details?: readonly string[]
  readonly testId: string
}

/**
 * Only the error variant carries a failure, so `status` has to be checked before `error` can be
 * read.
 */
type GraphSource<Failure> =
  { readonly status: 'ready' | 'loading' | 'empty' } | { readonly status: 'error'; readonly error: Failure }

type GraphViewInput<Failure> = {
  readonly texts: {
    readonly sourceEmpty: string
    readonly emptyGraph: string
    readonly layoutFailed: string
    readonly computing: string
  }
  readonly testIdPrefix: string
  /** The project data behind the graph. */
  readonly source: GraphSource<Failure>
  readonly hasGraph: boolean
  readonly layout: GraphLayoutState<unknown, unknown>
  /** Nodes to show. */
  readonly nodeCount: number
  readonly wording: { readonly errorLine: (failure: Failure) => string }
}

/** Undefined when the picture is to be drawn. */
export function graphViewState<Failure>({
  texts,
  testIdPrefix,
  source,
  hasGraph,
  layout,
  nodeCount,
  wording,
}: GraphViewInput<Failure>): GraphViewState | undefined {
  if (source.status !== 'ready') {
    return {
      kind: source.status,
      message: source.status === 'error' ? wording.errorLine(source.error) : texts.sourceEmpty,
      testId: `${testIdPrefix}-${source.status}-state`,
    }
  }
  // A count of zero matters only once the layout is ready; until then the layout's own loading or
  // error state is shown. A missing graph is empty whatever the layout says.
  if (!hasGraph || (layout.status === 'ready' && nodeCount === 0)) {
    return { kind: 'empty', message: texts.emptyGraph, testId: `${testIdPrefix}-empty-state` }
  }
  if (layout.status === 'error') {
    return {
      kind: 'error',
      message: texts.layoutFailed,
      details: [layout.message],
      testId: `${testIdPrefix}-layout-error-state`,
    }
  }
  if (layout.status !== 'ready') {
    return { kind: 'loading', message: texts.computing, testId: `${testIdPrefix}-layout-loading-state` }
  }
  return undefined
}
