/** Loads a file in a hidden frame inside `container`, or by sending the window to its address. */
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
