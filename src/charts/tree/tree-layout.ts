import { type HierarchyPointNode, hierarchy, tree } from 'd3-hierarchy';

/** A node from the caller. Collapsing it moves its children to another member. */
export interface TreeData {
  id?: string | number;
  children?: TreeData[] | null;
  _children?: TreeData[] | null;
  [field: string]: unknown;
}

export type TreeNode = HierarchyPointNode<TreeData>;

interface Size {
  width: number;
  height: number;
}

/** Positions the visible nodes by level and side by side. The root is at 0. */
export function layOutTree(root: TreeData, { width, height }: Size, isHorizontal: boolean): TreeNode {
  const [breadth, depth] = isHorizontal ? [height, width] : [width, height];
  const layout = tree<TreeData>()
    .nodeSize([breadth, 2 * depth])
    .separation(() => 1);
  return layout(hierarchy(root, ({ children }) => children));
}

/** Finds a visible node by its id. Checks parents before their children. */
export function findNode(node: TreeNode, isWanted: (node: TreeNode) => boolean): TreeNode | undefined {
  if (isWanted(node)) return node;
  for (const child of node.children ?? []) {
    const found = findNode(child, isWanted);
    if (found) return found;
  }
  return undefined;
}

export function toggle(node: TreeData): void {
  const { children, _children } = node;
  Object.assign(
    node,
    children ? { children: null, _children: children } : { children: _children, _children: null },
  );
}

/** Expands all nodes of the tree. */
export function unfold(node: TreeData): void {
  if (node._children) toggle(node);
  for (const child of node.children ?? []) unfold(child);
}

interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** Scales and centers a drawing in the available space. */
export function fitInto(
  room: Size,
  { left, top, width, height }: Box,
): { x: number; y: number; scale: number } {
  const scale = Math.min(room.width / width, room.height / height);
  return {
    scale,
    x: (room.width - width * scale) / 2 - left * scale,
    y: (room.height - height * scale) / 2 - top * scale,
  };
}
