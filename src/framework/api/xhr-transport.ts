import type { Transport } from './http-layer';

/** Sends a request with the browser's XMLHttpRequest. */
export const sendByXhr: Transport = ({ method, url, headers, body, timeout }, onEnd) => {
  const xhr = new XMLHttpRequest();
  xhr.open(method, url);
  xhr.timeout = timeout;
  for (const [name, value] of Object.entries(headers)) xhr.setRequestHeader(name, value);
  for (const end of ['load', 'error', 'timeout', 'abort'] as const)
    xhr.addEventListener(end, () => onEnd(end));
  xhr.send(body);
  return xhr;
};
