import type { RequestMethod } from '../../framework/api/record-requests';

/** Errors that testers can choose. The number is the HTTP status; 0 is a lost connection. */
export const HTTP_ERRORS = ['e0', 'e403', 'e404', 'e409', 'e422', 'e500'] as const;
export type EmulatedError = (typeof HTTP_ERRORS)[number];

/** The kinds of requests, if only one kind should fail. */
export const OPERATIONS = ['create', 'read one', 'read list', 'update', 'delete'] as const;
export type Operation = (typeof OPERATIONS)[number];

export const METHODS = ['records', 'relationships', 'favorite', 'follow'] as const;
export type EmulatedMethod = (typeof METHODS)[number];

/** Whether requests of a method fail, and which ones. */
export interface MethodChoice {
  isOn: boolean;
  /** If undefined, all operations fail. */
  operation?: Operation;
}

export interface ErrorChoice {
  error?: EmulatedError;
  methods: Record<EmulatedMethod, MethodChoice>;
}

/** Errors that a server only returns for some requests. */
const EXCEPTIONS: Partial<Record<EmulatedError, { operation: Operation; methods: EmulatedMethod[] }>> = {
  e409: { operation: 'update', methods: ['records', 'relationships'] },
};

export function createChoice(): ErrorChoice {
  return {
    methods: {
      records: { isOn: false, operation: 'create' },
      relationships: { isOn: false, operation: 'create' },
      favorite: { isOn: false },
      follow: { isOn: false },
    },
  };
}

/** Changes the error, and restricts the methods and operations to those that can return it. */
export function chooseError({ methods }: ErrorChoice, error?: EmulatedError): ErrorChoice {
  const exception = error && EXCEPTIONS[error];
  if (!exception) return { error, methods };
  const { operation } = exception;
  const { records, relationships } = methods;
  return {
    error,
    methods: {
      records: { ...records, operation },
      relationships: { ...relationships, operation },
      favorite: { isOn: false },
      follow: { isOn: false },
    },
  };
}

/** Whether testers can choose how a method fails with this error. */
export function canChoose({ error }: ErrorChoice, method?: EmulatedMethod): boolean {
  const exception = error && EXCEPTIONS[error];
  return !exception || Boolean(method && exception.methods.includes(method));
}

export interface EmulatedRequest {
  method: RequestMethod;
  isList: boolean;
}

/** The status with which a request should fail; undefined if it shouldn't. */
export function findStatus(
  { error, methods }: ErrorChoice,
  method: EmulatedMethod,
  request?: EmulatedRequest,
): number | undefined {
  const { isOn, operation } = methods[method];
  if (!error || !isOn) return undefined;
  const wanted = request?.method === 'read' ? (request.isList ? 'read list' : 'read one') : request?.method;
  const isMeant = !operation || !wanted || operation === wanted;
  return isMeant ? Number(error.slice(1)) : undefined;
}
