import { Inject } from 'services/core';
import type { ExternalApiLimitsService } from '../external-api-limits';
import {
  GuardedApi,
  isHiddenMember,
  isInner,
  isOpen,
  nameOf,
  ResourceRefusal,
} from '../guarded-api';
import { JsonRpcErrorCode, type JsonRpcRequest, type JsonRpcResponse } from '../jsonrpc';
import { describeMembers, type Resource } from '../rpc-api';
import { BlankedSecrets } from './blanked-secrets';
import { lendersOf, withCounterpart } from './counterpart';
import * as publicResources from './resources';

type ResourceClass = (new (...args: unknown[]) => object) & { isSingleton?: boolean };

const pointsPerSecond = 2;

/**
 * Carries out the requests of other programs and of the phone. A name is first looked for among the
 * public resources, then among the studio's own services and objects.
 */
export class ExternalApiService extends GuardedApi {
  @Inject() private externalApiLimitsService!: ExternalApiLimitsService;

  private readonly resources = new Map(
    Object.entries(publicResources) as [string, unknown][] as [string, ResourceClass][],
  );
  private readonly instances = new Map<string, object>();
  private points = pointsPerSecond;
  private blankedSecrets!: BlankedSecrets;

  /** All that a client gets of this service. */
  private readonly ownResource = {
    getResourceScheme: (resourceId: string) => this.getResourceScheme(resourceId),
  };

  override init() {
    for (const [name, Resource] of this.resources) {
      if (Resource.isSingleton) this.instances.set(name, new Resource());
    }
    this.blankedSecrets = new BlankedSecrets();
    setInterval(() => {
      this.points = pointsPerSecond;
    }, 1000).unref();
  }

  override getResource(resourceId: string): unknown {
    const instance = this.instances.get(resourceId);
    // Not wrapped in `init`, which would start every service behind them.
    if (instance) return withCounterpart(instance);
    if (resourceId === this.serviceName) return this.ownResource;
    return super.getResource(resourceId);
  }

  protected override findResource(resourceId: string, name: string, args?: unknown[]): unknown {
    const Resource = this.resources.get(name);
    if (!Resource) return super.findResource(resourceId, name, args);
    if (!args) throw new Error(`${name} needs its arguments, as in ${name}["id"]`);
    return withCounterpart(new Resource(...args));
  }

  /** Names only what is open to the caller. */
  override getResourceScheme(resourceId: string): Record<string, string> | null {
    if (typeof resourceId !== 'string') {
      throw new Error('getResourceScheme needs the name of a resource, such as "ScenesService"');
    }
    const declared = super.getResourceScheme(resourceId);
    if (!declared) return null;
    const resource = this.getResource(resourceId) as Resource;
    const lent = lendersOf(resource).reverse().map(describeMembers);
    const members = [...lent, declared].flatMap(scheme => Object.entries(scheme));
    const isOffered = ([name]: [string, string]) =>
      !isHiddenMember(name) && isOpen(resource, name) && !isInner(resource, resource[name]);
    return Object.fromEntries(members.filter(isOffered));
  }

  /** The line in which a response leaves the studio. One without a JSON text becomes an error. */
  formatResponse(response: JsonRpcResponse): string {
    try {
      return `${this.blankedSecrets.stringify(response)}\n`;
    } catch (error) {
      const failure = this.jsonrpcService.createError(response, {
        code: JsonRpcErrorCode.INTERNAL_SERVER_ERROR,
        message: String(error),
      });
      return `${this.blankedSecrets.stringify(failure)}\n`;
    }
  }

  /** The same for an event; throws when it has no JSON text. */
  formatEvent(event: object): string {
    this.blankedSecrets.catchUp();
    return `${this.blankedSecrets.stringify(event)}\n`;
  }

  protected override handleServiceRequest(request: JsonRpcRequest): JsonRpcResponse {
    const { method } = request;
    const name = nameOf(request.params.resource);
    if (name === this.serviceName && method !== 'getResourceScheme') {
      throw new ResourceRefusal(name);
    }
    const { costPerSecond, comment } = this.externalApiLimitsService.getMethodCost(name, method);
    if (this.points < costPerSecond) {
      return this.jsonrpcService.createError(request, {
        code: JsonRpcErrorCode.INVALID_REQUEST,
        message: `Reached the limit of calls for "${name}.${method}"${comment && ` ${comment}`}`,
      });
    }
    this.points -= costPerSecond;
    return super.handleServiceRequest(request);
  }
}
