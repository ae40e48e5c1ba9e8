import { buildEntryAsset } from './asset-text.ts'
import { formatQuotedYamlString } from './yaml-text.ts'

/** With what the game signs in to the backend. */
export type UnityEnvironment = {
  readonly name: string
  readonly region: string
  readonly clientId: string
  readonly clientSecret: string
}

export const ENVIRONMENT_CLASS = 'KvxEnvironment'

/** `scriptGuid` is that of the class in the backend's SDK. */
export const renderEnvironmentAsset = (environment: UnityEnvironment, scriptGuid: string): string =>
  buildEntryAsset(
    {
      scriptGuid,
      name: ENVIRONMENT_CLASS,
      classIdentifier: `Kvx.Unity::Kvx.Unity.Core.ScriptableObject.${ENVIRONMENT_CLASS}`,
    },
    fieldLines(environment)
      .map(([, line]) => `${line}\n`)
      .join(''),
  )

/** Keeps all else that people have set in it. */
export function withEnvironment(asset: string, environment: UnityEnvironment): string {
  const lineEnd = asset.includes('\r\n') ? '\r\n' : '\n'
  return fieldLines(environment).reduce((text, [name, line]) => {
    // Unity breaks long texts; what follows stands deeper.
    const present = new RegExp(`^  ${name}:.*(?:\\r?\\n {3,}.*)*`, 'm')
    return present.test(text) ? text.replace(present, () => line) : `${text.trimEnd()}${lineEnd}${line}${lineEnd}`
  }, asset)
}

const fieldLines = ({
  name,
  region,
  clientId,
  clientSecret,
}: UnityEnvironment): readonly (readonly [string, string])[] =>
  Object.entries({
    name: formatQuotedYamlString(name),
    region,
    clientId: formatQuotedYamlString(clientId),
    clientSecret: formatQuotedYamlString(clientSecret),
  }).map(([field, value]) => [field, `  ${field}: ${value}`])
