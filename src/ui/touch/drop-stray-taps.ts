import { app } from '../../framework/app';

/** Milliseconds and pixels in which another tap belongs to the one before. */
const DOUBLE_TAP = { time: 350, distance: 20 };

/** What lies over something else, or gives way to it. */
const LAYERS = 'dialog, .layout__def';

/**
 * Drops the second half of a double tap when the first has brought up another screen, or has opened or closed what lies
 * over one: whatever stands there by now, a call for example, nobody has asked for it. Two steps back at once are meant,
 * so buttons of one kind take both.
 */
export function dropStrayTaps(): void {
  let former: (Tap & { kind?: string; layer?: Element | null }) | undefined;
  let isNewScreen = false;
  app.on('app:view:change', () => {
    isNewScreen = true;
  });
  const onClick = (event: PointerEvent) => {
    // The time of the tap itself: the new screen may have kept the page busy since.
    const { clientX: x, clientY: y, timeStamp: time, pointerType, detail, target } = event;
    const element = target instanceof Element ? target : undefined;
    const kind = element?.closest('button')?.className;
    const layer = element?.closest(LAYERS);
    const tap = { x, y, time, kind, layer };
    const isSecond = former !== undefined && (pointerType === 'touch' || detail > 1) && isNear(former, tap);
    const isElsewhere = isNewScreen || layer !== former?.layer;
    const isStray = isSecond && isElsewhere && (!kind || kind !== former?.kind);
    former = tap;
    isNewScreen = false;
    if (!isStray) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  document.addEventListener('click', onClick, { capture: true });
}

type Tap = Record<'x' | 'y' | 'time', number>;

function isNear(former: Tap, tap: Tap): boolean {
  const distance = Math.hypot(tap.x - former.x, tap.y - former.y);
  return tap.time - former.time < DOUBLE_TAP.time && distance < DOUBLE_TAP.distance;
}
