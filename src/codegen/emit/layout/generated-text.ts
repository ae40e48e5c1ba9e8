import { generatedFileHeader } from '#codegen/csharp-text/text-blocks.ts'
import { guideFile } from './guide-file.ts'
import { isGeneratedGuid } from './unity-guids.ts'

const [FIRST_LINES = ''] = generatedFileHeader('<service>').split('\n\n')
const [BEFORE_SERVICE = '', BEHIND_SERVICE = ''] = FIRST_LINES.split('<service>')
const [GUIDE_TITLE = ''] = guideFile({ namespacePrefix: '', hasAccount: false }).content.split('\n')

/**
 * Whether the generator wrote a text once, of whatever version and for whatever project. People may have changed it
 * since. C# that packages bring does not tell.
 */
export function isGeneratedText(fileName: string, text: string): boolean {
  const plain = text.replace(/^\uFEFF/, '').replaceAll('\r\n', '\n')
  switch (fileName.slice(fileName.lastIndexOf('.') + 1)) {
    case 'cs':
      return (
        plain.startsWith(BEFORE_SERVICE) &&
        /^\w+$/.test(plain.slice(BEFORE_SERVICE.length).split(BEHIND_SERVICE)[0] ?? '')
      )
    case 'asset':
      return isGeneratedGuid(/^ {2}m_Script: \{[^}]*\bguid: ([\da-f]{32})\b/m.exec(plain)?.[1] ?? '')
    case 'json':
      return isManifest(plain)
    case 'md':
      return plain.startsWith(`${GUIDE_TITLE}\n`)
    default:
      return false
  }
}

function isManifest(text: string): boolean {
  try {
    const value: unknown = JSON.parse(text)
    return typeof value === 'object' && value !== null && 'model' in value && typeof value.model === 'string'
  } catch {
    return false
  }
}
