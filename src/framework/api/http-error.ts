export class HttpError {}
