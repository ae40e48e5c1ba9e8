import { GITHUB_WEB_ORIGIN } from '#core/model/package-sources/remote-package-locator.ts'

/** Each is an origin, as in "https://api.github.com". */
export type GitHubHosts = {
  readonly api: string
  readonly archives: string
  /** Named in messages, so that people can look there themselves. */
  readonly web: string
}

export type PackageHosts = {
  readonly registry: string
  readonly github: GitHubHosts
}

export const GITHUB_HOSTS: GitHubHosts = {
  api: 'https://api.github.com',
  archives: 'https://codeload.github.com',
  web: GITHUB_WEB_ORIGIN,
}
