import { Check, Copy } from 'lucide-react'
import { GUIDE_FILE_NAME, UNITY_GENERATED_DIRECTORY } from '#codegen/emit/layout/file-layout.ts'
import { type UsageSnippet, usageOfTable } from '#codegen/emit/usage/snippets.ts'
import { usageContextOf } from '#codegen/emit/usage/usage-context.ts'
import { Button } from '#ui/kit/button.tsx'
import { DiagnosticText } from '#ui/kit/status/diagnostic-text.tsx'
import { LoadingSpinner } from '#ui/kit/status/loading-spinner.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { useCodeGenerator } from '#ui/shell/generation/use-code-generator.ts'
import { copyToClipboard } from '#ui/shell/notices/copy-to-clipboard.ts'
import { type ShownTable, TableHeader } from './table-header.tsx'

/** In the Unity project. */
const GUIDE = `${UNITY_GENERATED_DIRECTORY}/${GUIDE_FILE_NAME}`

type UsageTabProps = ShownTable & {
  /** With which the game signs in; nothing where it cannot yet, undefined without a Unity project. */
  readonly environmentFile: string | null | undefined
}

/** How the game reads the table, for the programmers of the team. */
export function UsageTab({ rowType, environmentFile, ...header }: UsageTabProps) {
  const t = useTranslate()
  const { last } = useCodeGenerator()
  const artifacts = last?.outcome.kind === 'success' ? last.outcome.artifacts : undefined
  const snippets = artifacts && last ? usageOfTable(artifacts, last.project, rowType) : []
  const namespace = artifacts && usageContextOf(artifacts, rowType)?.binder.files.binder.namespace
  // Without code comes first.
  const ordered = snippets.toSorted((a, b) => Number(b.id === 'unity') - Number(a.id === 'unity'))
  return (
    <>
      <TableHeader {...header} />
      <main data-testid="simple-usage" className="flex min-h-0 flex-1 flex-col gap-6 overflow-y-auto px-4 py-3">
        <div>
          <p>{t('pages:simple.usage.intro')}</p>
          {typeof environmentFile === 'string' && (
            <p data-testid="simple-usage-credential-source" className="flex items-center gap-1.5 text-muted">
              <Check aria-hidden="true" className="size-4 shrink-0 text-success" />
              {t('pages:simple.usage.signsIn', { file: environmentFile })}
            </p>
          )}
          {environmentFile === null && (
            <DiagnosticText severity="warning" announce={false}>
              {t('pages:simple.usage.cannotSignIn')}
            </DiagnosticText>
          )}
        </div>
        {snippets.length > 0 && namespace !== undefined && (
          <p data-testid="simple-usage-scripts" className="max-w-160 select-text">
            {t('pages:simple.usage.scripts', { line: `using ${namespace};`, file: GUIDE })}
          </p>
        )}
        {last === undefined && <LoadingSpinner variant="inline" label={t('pages:codegen.preparing')} />}
        {last !== undefined && snippets.length === 0 && <p className="text-muted">{t('pages:simple.usage.none')}</p>}
        {ordered.map((snippet) => (
          <Snippet key={snippet.code} snippet={snippet} />
        ))}
      </main>
    </>
  )
}

function Snippet({ snippet }: { readonly snippet: UsageSnippet }) {
  const t = useTranslate()
  const { id } = snippet
  const title =
    id === 'action'
      ? t('pages:simple.usage.snippet.action', { name: snippet.name })
      : t(`pages:simple.usage.snippet.${id}`)
  const testId = id === 'action' ? `${id}-${snippet.name}` : id
  return (
    <section
      aria-label={title}
      data-testid={`simple-usage-snippet-${testId}`}
      className="flex max-w-160 flex-col gap-2"
    >
      <div className="flex items-center justify-between gap-2">
        <h2 className="font-semibold">{title}</h2>
        <Button size="small" onClick={() => copyToClipboard(snippet.code)} testId={`simple-usage-copy-${testId}`}>
          <Copy aria-hidden="true" />
          {t('common:menu.copy')}
        </Button>
      </div>
      {snippet.id === 'unity' && (
        <ol data-testid="simple-usage-unity-steps" className="list-decimal pl-5">
          <li>{t('pages:simple.usage.unityStep1', { name: snippet.listHandlerTypeName })}</li>
          <li>{t('pages:simple.usage.unityStep2', { name: snippet.listItemHandlerTypeName })}</li>
          <li>{t('pages:simple.usage.unityStep3', { file: GUIDE })}</li>
        </ol>
      )}
      <pre
        // biome-ignore lint/a11y/noNoninteractiveTabindex: keys scroll it
        tabIndex={0}
        className="select-text overflow-x-auto rounded-lg border border-border bg-surface p-3 font-mono text-sm"
      >
        {snippet.code}
      </pre>
    </section>
  )
}
