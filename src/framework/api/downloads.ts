/** Loads a file in a hidden frame inside `container`, or by navigating the window to its URL. */
export function openDownload(url: string, container?: Element): void {
  if (!container) {
    window.location.assign(url);
    return;
  }
  const frame = document.createElement('iframe');
  frame.hidden = true;
  frame.src = url;
  container.prepend(frame);
}
