/*
 * Turns each row of the deploy table into a method that sends one request and parses its answer.
 * The inherited `operation` builds these methods while the client is being constructed, but reads
 * the endpoint, the region and the headers only when a method is called. A missing token or a
 * refused region therefore shows as a rejected promise of that call and not as an error of the
 * constructor.
 */
import { ServiceClient, type ServiceSession } from './service-client.ts'
import { DEPLOY_OPERATIONS } from './service-requests.ts'

/** Client of the deploy service: stacks with their templates, resources, events and outputs. */
export class DeployRestClient extends ServiceClient {
  /** Endpoint of all clients of this service, in place of the one in the settings. */
  static ENDPOINT_HOST: string | undefined

  /**
   * The field initialisers below run once `super` has returned.
   */
  constructor(session: ServiceSession) {
    // Fills the placeholder {service} of the endpoint.
    super(session, 'deploy')
  }

  /**
   * Asked for again at each call, so a change of the static field also reaches clients that
   * already exist. Placeholders in the replacement are filled in like those of the settings.
   */
  override get endpoint(): string {
    return DeployRestClient.ENDPOINT_HOST ?? super.endpoint
  }

  /**
   * Each of these is an arrow function bound to its client, so it may be handed on without it.
   */
  readonly describeStacks = this.operation(DEPLOY_OPERATIONS.describeStacks)
  readonly preCreateStack = this.operation(DEPLOY_OPERATIONS.preCreateStack)
  readonly createStack = this.operation(DEPLOY_OPERATIONS.createStack)
  readonly createStackFromGitHub = this.operation(DEPLOY_OPERATIONS.createStackFromGitHub)
  readonly preValidate = this.operation(DEPLOY_OPERATIONS.preValidate)
  readonly validate = this.operation(DEPLOY_OPERATIONS.validate)
  readonly getStackStatus = this.operation(DEPLOY_OPERATIONS.getStackStatus)
  readonly getStack = this.operation(DEPLOY_OPERATIONS.getStack)
  readonly preUpdateStack = this.operation(DEPLOY_OPERATIONS.preUpdateStack)
  readonly updateStack = this.operation(DEPLOY_OPERATIONS.updateStack)
  readonly preChangeSet = this.operation(DEPLOY_OPERATIONS.preChangeSet)
  readonly changeSet = this.operation(DEPLOY_OPERATIONS.changeSet)
  readonly updateStackFromGitHub = this.operation(DEPLOY_OPERATIONS.updateStackFromGitHub)
  readonly deleteStack = this.operation(DEPLOY_OPERATIONS.deleteStack)
  readonly forceDeleteStack = this.operation(DEPLOY_OPERATIONS.forceDeleteStack)
  readonly deleteStackResources = this.operation(DEPLOY_OPERATIONS.deleteStackResources)
  readonly deleteStackEntity = this.operation(DEPLOY_OPERATIONS.deleteStackEntity)
  readonly getServiceVersion = this.operation(DEPLOY_OPERATIONS.getServiceVersion)
  readonly describeResources = this.operation(DEPLOY_OPERATIONS.describeResources)
  readonly getResource = this.operation(DEPLOY_OPERATIONS.getResource)
  readonly describeEvents = this.operation(DEPLOY_OPERATIONS.describeEvents)
  readonly getEvent = this.operation(DEPLOY_OPERATIONS.getEvent)
  readonly describeOutputs = this.operation(DEPLOY_OPERATIONS.describeOutputs)
  readonly getOutput = this.operation(DEPLOY_OPERATIONS.getOutput)
}
