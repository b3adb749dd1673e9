type Point = [x: number, y: number];

/** The visible part of the spinner. Lengths are in hundredths of the drawing. */
export interface SpinnerSector {
  /** Rotation of the drawing in degrees. */
  angle: number;
  points: Point[];
}

/** Length of the pull in pixels at which the spinner starts to appear. */
const FIRST = 30;
const APEX: Point = [54, 54];
const TOP: Point = [54, 0];
const CORNERS: Point[] = [
  [0, 0],
  [0, 100],
  [100, 100],
  [100, 0],
];

/** The spinner grows counterclockwise from the top, until the pull is as long as the header is high. */
export function getSpinnerSector(pull: number, height: number): SpinnerSector {
  const angle = Math.trunc((Math.max(0, pull - FIRST) / (height - FIRST)) * 360);
  if (angle > 315) return { angle, points: CORNERS };
  if (angle === 0) return { angle, points: [APEX, TOP] };
  const passed = Math.max(0, Math.ceil((angle - 45) / 90));
  const slope = Math.tan((angle * Math.PI) / 180);
  const ends: Point[] = [
    [50 - 50 * slope, 0],
    [0, 50 - 50 / slope],
    [50 + 50 * slope, 100],
    [100, 50 + 50 / slope],
  ];
  const [x, y] = ends[passed] ?? APEX;
  return { angle, points: [APEX, TOP, ...CORNERS.slice(0, passed), [Math.trunc(x), Math.trunc(y)]] };
}
