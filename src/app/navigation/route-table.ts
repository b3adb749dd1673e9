import type { RouteDefinition } from './step-registry';

export const builtInRoutes: RouteDefinition[] = [];
