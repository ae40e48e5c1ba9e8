import { DEFAULT_STACK_NAME } from '#core/model/package-sources/stack-name.ts'
import type { DeployRestClient } from './deploy-rest-client.ts'
import { readStackOutputs } from './stack-access.ts'

/** With what the game signs in. */
export type ClientCredentials = { readonly clientId: string; readonly clientSecret: string }

/**
 * Under these names the default stack publishes them. They are taken from no document of the backend and have to be
 * confirmed before the first real use.
 */
const CREDENTIAL_OUTPUTS: ClientCredentials = { clientId: 'ClientId', clientSecret: 'ClientSecret' }

/** Nothing where the stack publishes none; throws what the request threw. */
export async function readClientCredentials(
  client: Pick<DeployRestClient, 'describeOutputs'>,
): Promise<ClientCredentials | undefined> {
  const outputs = await readStackOutputs(client, DEFAULT_STACK_NAME)
  const outputOf = (wanted: string) => outputs.find(({ name, value }) => name === wanted && value !== '')?.value
  const clientId = outputOf(CREDENTIAL_OUTPUTS.clientId)
  const clientSecret = outputOf(CREDENTIAL_OUTPUTS.clientSecret)
  return clientId === undefined || clientSecret === undefined ? undefined : { clientId, clientSecret }
}
