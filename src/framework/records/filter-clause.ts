/** Values of a field by operator: {"$gte": "2026-01-01", "$lte": "2026-01-31"}. All of them must hold. */
export type Operators = { [operator: string]: unknown };

/** Conditions on fields of the record; a plain value means that the field equals it. */
export type FieldClause = { [field: string]: Operators | string | number };

/** Holds when all clauses inside hold, or at least one of them. */
export type JoinedClause = { $and: FilterClause[] } | { $or: FilterClause[] };

/** One condition of the filter language, which the server and the device's own store understand. */
export type FilterClause = FieldClause | JoinedClause;
