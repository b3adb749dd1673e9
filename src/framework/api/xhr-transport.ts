import type { Transport } from './http-layer';

/** Shorter texts leave the phone at once, even on a slow network. */
const LONG_TEXT = 20_000;

/**
 * Sends a request with the browser's XMLHttpRequest. The time limit counts how long nothing has happened: a large answer
 * may take minutes on a slow network.
 */
export const sendByXhr: Transport = ({ method, url, headers, body, timeout }, onEnd) => {
  const xhr = new XMLHttpRequest();
  xhr.open(method, url);
  for (const [name, value] of Object.entries(headers)) xhr.setRequestHeader(name, value);
  for (const end of ['load', 'error', 'timeout', 'abort'] as const)
    xhr.addEventListener(end, () => onEnd(end));
  if (timeout) {
    const start = performance.now();
    const extend = () => {
      // The browser counts from the start of the request.
      xhr.timeout = performance.now() - start + timeout;
    };
    extend();
    xhr.addEventListener('progress', extend);
    // With a listener for what is sent, browsers ask other servers for permission first, and not all of them answer.
    const isLong = body instanceof FormData || (typeof body === 'string' && body.length > LONG_TEXT);
    if (isLong) xhr.upload.addEventListener('progress', extend);
  }
  xhr.send(body);
  return xhr;
};
