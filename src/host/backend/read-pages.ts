import { backendFailure } from './backend-failure.ts'
import type { Page } from './service-results.ts'

type PagedItems<Item> = {
  readonly items: readonly Item[]
  /** More pages were left than the caller wanted to read. */
  readonly truncated: boolean
}

/** Only a backend that repeats its pages has more. */
const MAX_PAGES = 1000

/** Each page may take as long as any request; all together would keep somebody waiting for hours. */
const MAX_LISTING_MS = 300_000

/** In characters. A listing is held in memory as a whole, and one of stacks has all their templates. */
const MAX_LISTING_LENGTH = 256 * 1024 * 1024

/** Items of a listing's first pages; one page is read whatever the cap. Throws what a request threw. */
export async function readPages<Item extends object>(
  readPage: (pageToken: string | undefined) => Promise<Page<Item>>,
  pageCap: number,
): Promise<PagedItems<Item>> {
  const items: Item[] = []
  let pageToken: string | undefined
  let pages = 0
  let length = 0
  const begun = performance.now()
  do {
    if (performance.now() - begun > MAX_LISTING_MS) throw backendFailure('TIMEOUT')
    const page = await readPage(pageToken)
    for (const item of page.items ?? []) {
      items.push(item)
      length += textLengthOf(item)
    }
    if (length > MAX_LISTING_LENGTH) throw backendFailure('ANSWER_UNREADABLE')
    pageToken = page.nextPageToken
    pages += 1
  } while (pageToken !== undefined && pages < pageCap)
  return { items, truncated: pageToken !== undefined }
}

/** All items of a listing; one that goes round in circles is no listing. Throws what a request threw. */
export async function readAllPages<Item extends object>(
  readPage: (pageToken: string | undefined) => Promise<Page<Item>>,
): Promise<readonly Item[]> {
  const seen = new Set<string>()
  const { items, truncated } = await readPages(async (pageToken) => {
    const page = await readPage(pageToken)
    const { nextPageToken } = page
    if (nextPageToken !== undefined && seen.size === seen.add(nextPageToken).size) {
      throw backendFailure('ANSWER_UNREADABLE')
    }
    return page
  }, MAX_PAGES)
  if (truncated) throw backendFailure('ANSWER_UNREADABLE')
  return items
}

const textLengthOf = (item: object): number =>
  Object.values(item).reduce((length, value) => (typeof value === 'string' ? length + value.length : length), 0)
