import type { Finding } from './finding.ts'
import { isTest, type SourceFiles } from './import-rules.ts'

const COMMENT = /^\s*(?:\/\*[\s\S]*?\*\/|\/\/.*)/gm

/** Functions that QUESTIONS.md gives as answers and that the program no longer has, though a comment may name them. */
export function findQuestionFaults(questions: string, sources: SourceFiles): readonly Finding[] {
  const files = Array.from(sources, ([file, text]) =>
    isTest(file) ? new Set() : new Set(text.replace(COMMENT, '').match(/[\w$]+/g)),
  )
  const isKnown = (name: string): boolean => {
    const parts = name.split('.')
    return files.some((words) => parts.every((part) => words.has(part)))
  }
  return namesIn(questions, /`([\w$.]+)`/g)
    .filter(({ name }) => !isKnown(name))
    .map(({ name, line }) => ({
      file: 'QUESTIONS.md',
      line,
      rule: `names \`${name}\`, which the program does not have`,
      wayOut: 'Name the function that answers the question now, or take the line out.',
    }))
}

/** Folders and files of ARCHITECTURE.md that are gone. Their paths begin at the root or in `src`. */
export function findPathFaults(architecture: string, exists: (path: string) => boolean): readonly Finding[] {
  return namesIn(architecture, /[(`]([\w-]+(?:\/[\w.-]+)+)[)`]/g)
    .filter(({ name }) => !exists(name) && !exists(`src/${name}`))
    .map(({ name, line }) => ({
      file: 'ARCHITECTURE.md',
      line,
      rule: `leads to ${name}, which does not exist`,
      wayOut: 'Name the place where this lies now, or take it out.',
    }))
}

/** What the pattern finds between its first brackets, with the line. */
const namesIn = (document: string, pattern: RegExp): readonly { readonly name: string; readonly line: number }[] =>
  document
    .split('\n')
    .flatMap((text, index) => Array.from(text.matchAll(pattern), ([, name = '']) => ({ name, line: index + 1 })))
