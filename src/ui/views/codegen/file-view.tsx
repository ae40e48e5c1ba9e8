import { useLayoutEffect, useRef } from 'react'
import type { GeneratedFile } from '#codegen/csharp-text/generated-file.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import { classNames } from '#ui/kit/class-names.ts'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '#ui/kit/fields/select.tsx'
import { useHasListColumn } from '#ui/kit/layout/list-and-page.tsx'
import { LongText, piecesOfText, type TextPiece } from '#ui/kit/long-text.tsx'
import { moveInList } from '#ui/kit/popups/list-keys.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePageScroll, usePageState } from '#ui/shell/workspace/page-state.ts'

const pieces = new WeakMap<GeneratedFile, readonly TextPiece[]>()

type FileViewProps = {
  readonly files: readonly GeneratedFile[]
  /** So many more are like the last ones. */
  readonly hiddenCount: number
  /** Names the package or type, whose chosen file is found again. */
  readonly place: string
}

/** The files of a package or type, and the text of the chosen one. */
export function FileView({ files, hiddenCount, place }: FileViewProps) {
  const hasListColumn = useHasListColumn()
  const [chosen, choose] = usePageState<string | undefined>(`codegen.file.${place}`, undefined)
  const file = files.find(({ fileName }) => fileName === chosen) ?? files[0]
  if (file === undefined) return null
  const list = { files, hiddenCount, chosen: file.fileName, choose }
  return (
    <div
      className={classNames('flex min-h-0 min-w-0 flex-1', hasListColumn ? 'border-border border-t' : 'flex-col gap-2')}
    >
      {hasListColumn ? <FileList {...list} /> : <FileMenu {...list} />}
      <FileText key={file.fileName} file={file} place={place} />
    </div>
  )
}

function FileText({ file, place }: { file: GeneratedFile; place: string }) {
  return (
    <div
      ref={usePageScroll(`codegen.text.${place}.${file.fileName}`)}
      className="min-h-0 min-w-0 flex-1 overflow-auto p-4"
    >
      <LongText
        pieces={cachedCompute(pieces, file, ({ content }) => piecesOfText(content))}
        label={file.fileName}
        testId="codegen-text"
      />
    </div>
  )
}

const baseNameOf = (fileName: string): string => fileName.slice(fileName.lastIndexOf('/') + 1)

type FileListProps = Pick<FileViewProps, 'files' | 'hiddenCount'> & {
  readonly chosen: string
  readonly choose: (fileName: string) => void
}

/** What has the focus is shown. */
function FileList({ files, hiddenCount, chosen, choose }: FileListProps) {
  const t = useTranslate()
  const option = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    option.current?.scrollIntoView({ block: 'nearest' })
  }, [])
  return (
    <div className="w-56 shrink-0 overflow-auto border-border border-r p-1.5">
      <div
        role="listbox"
        aria-label={t('pages:codegen.files')}
        data-testid="codegen-files"
        onKeyDownCapture={moveInList}
      >
        {files.map(({ fileName }) => {
          const isChosen = fileName === chosen
          return (
            <div
              key={fileName}
              ref={isChosen ? option : undefined}
              role="option"
              aria-selected={isChosen}
              tabIndex={isChosen ? 0 : -1}
              title={fileName}
              onFocus={() => choose(fileName)}
              className="h-7 truncate rounded-sm px-2 leading-7 -outline-offset-2 transition-colors hover:bg-hover aria-selected:bg-selected"
            >
              {baseNameOf(fileName)}
            </div>
          )
        })}
      </div>
      {hiddenCount > 0 && (
        <p className="px-2 py-1 text-muted text-sm">{t('common:label.nameListMore', { count: hiddenCount })}</p>
      )}
    </div>
  )
}

function FileMenu({ files, chosen, choose }: FileListProps) {
  const t = useTranslate()
  return (
    <div className="px-4">
      <Select value={chosen} onValueChange={choose}>
        <SelectTrigger aria-label={t('pages:codegen.files')} testId="codegen-file-menu">
          <SelectValue />
        </SelectTrigger>
        <SelectContent>
          {files.map(({ fileName }) => (
            <SelectItem key={fileName} value={fileName}>
              {baseNameOf(fileName)}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </div>
  )
}
