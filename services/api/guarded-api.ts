import { getResource, isHelper, type Registry, Service } from 'services/core';
import { isRecord } from 'util/records';
import { checkArguments } from './external-api/argument-checks';
import { lendersOf } from './external-api/counterpart';
import {
  type JsonRpcError,
  JsonRpcErrorCode,
  type JsonRpcRequest,
  type JsonRpcResponse,
} from './jsonrpc';
import { openMembers } from './open-members';
import { type Resource, RpcApi } from './rpc-api';

export const notAvailable: JsonRpcError = {
  code: JsonRpcErrorCode.INTERNAL_JSON_RPC_ERROR,
  message: 'The requested resource is not available.',
};

export class ResourceRefusal extends Error {}

const machinery = ['store', 'init', 'actions', 'return', 'getServiceViews'];

/** It belongs to the machinery of services and objects, not to what one offers. */
export const isHiddenMember = (name: string) =>
  machinery.includes(name) || name.startsWith('_') || name in Object.prototype;

/** As an id or a key in the state, that name leads to what every object inherits, in every window. */
function refusePrototype(value: unknown) {
  if (value === '__proto__') throw new Error('"__proto__" cannot be an argument');
  if (Array.isArray(value)) value.forEach(refusePrototype);
  else if (isRecord(value)) Object.entries(value).forEach(refusePrototype);
}

/** The name in the id of a resource, without the arguments of a helper. */
export function nameOf(resourceId: string) {
  const bracket = resourceId.indexOf('[');
  return bracket < 0 ? resourceId : resourceId.slice(0, bracket);
}

function isListed(owner: object, name: string) {
  const className = isHelper(owner) ? nameOf(owner._resourceId) : (owner as Service).serviceName;
  const members: readonly string[] = openMembers[className as keyof typeof openMembers] ?? [];
  return members.includes(name);
}

/** A closed one isn't even an argument: an open method may call what it is given. */
function isClosedService(name: string) {
  if (Object.hasOwn(openMembers, name)) return false;
  const manager = getResource<Registry>('ServicesManager');
  return name === 'ServicesManager' || manager.getService(name) !== undefined;
}

/**
 * The studio's own services and objects give what is listed. A public resource gives what it
 * declares, and of what it borrows also the readers of the views.
 */
export function isOpen(resource: Resource, name: string): boolean {
  if (resource instanceof Service) return isListed(resource, name);
  const [lender, views] = lendersOf(resource);
  if (!lender) return !isHelper(resource) || isListed(resource, name);
  if (name in resource) return true;
  return name in lender ? isListed(lender, name) : views !== undefined && name in views;
}

/** Not what a resource offers but what it works with: a service, or the object that lends to it. */
export function isInner(resource: Resource, member: unknown): boolean {
  if (typeof member !== 'object' || member === null) return false;
  const isService = [member, ...lendersOf(member)].some(part => part instanceof Service);
  return isService || lendersOf(resource)[0] === member;
}

/** Carries out requests that somebody outside the studio may have written. */
export abstract class GuardedApi extends RpcApi {
  /** Also the references among the arguments come this way. */
  getResource(resourceId: string): unknown {
    const name = nameOf(resourceId);
    if (name === resourceId) return this.findResource(resourceId, name);
    const args: unknown[] = JSON.parse(resourceId.slice(name.length));
    refusePrototype(args);
    return this.findResource(resourceId, name, args);
  }

  protected findResource(resourceId: string, name: string, _args?: unknown[]): unknown {
    if (isClosedService(name)) throw new ResourceRefusal(name);
    return getResource(resourceId);
  }

  protected override handleServiceRequest(request: JsonRpcRequest): JsonRpcResponse {
    const args = request.params.args ?? [];
    // A record with a `length` would be counted through, however large that is.
    if (!Array.isArray(args)) throw new Error('"args" must be a list');
    refusePrototype(args);
    checkArguments(nameOf(request.params.resource), request.method, request.params);
    return super.handleServiceRequest(request);
  }

  protected override getMember(resource: Resource, name: string): unknown {
    // A list with one name in it would be read as that name.
    if (typeof name !== 'string' || isHiddenMember(name)) return undefined;
    const exists = [resource, ...lendersOf(resource)].some(giver => name in giver);
    if (exists && !isOpen(resource, name)) throw new ResourceRefusal(name);
    const member = resource[name];
    if (isInner(resource, member)) throw new ResourceRefusal(name);
    return member;
  }

  protected override onErrorsHandler(request: JsonRpcRequest, errors: unknown[]): JsonRpcResponse {
    return errors.some(error => error instanceof ResourceRefusal)
      ? this.jsonrpcService.createError(request, notAvailable)
      : super.onErrorsHandler(request, errors);
  }
}
