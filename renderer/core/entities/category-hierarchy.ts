/** A category may have several parents. The list comes from the server and may hold duplicates and cycles. */
export type CategoryEdge = { parent_id: string; child_id: string };

/**
 * A walk that meets either limit returns what it has reached so far, without an error.
 */
export const CATEGORY_TRAVERSAL_LIMITS = { maxDepth: 1024, maxNodes: 5000 } as const;

/**
 * Duplicate edges stay in the result, in the order of the list, unlike in the walks below.
 */
export function parents_of(edges: readonly CategoryEdge[], id: string): string[] {
  return edges.filter((edge) => edge.child_id === id).map((edge) => edge.parent_id);
}

export function children_of(edges: readonly CategoryEdge[], id: string): string[] {
  return edges.filter((edge) => edge.parent_id === id).map((edge) => edge.child_id);
}

export function descendants_of(edges: readonly CategoryEdge[], id: string): Set<string> {
  return walk(neighbours(edges, 'parent_id', 'child_id'), id);
}

export function ancestors_of(edges: readonly CategoryEdge[], id: string): Set<string> {
  return walk(neighbours(edges, 'child_id', 'parent_id'), id);
}

/** Usage is counted by label, so two categories with the same label share one count. */
export function count_with_descendants(
  edges: readonly CategoryEdge[],
  nodes: readonly { id: string; label: string }[],
  counts_by_label: ReadonlyMap<string, number>,
  id: string,
): number {
  // An id without a node and a label without a count both end up as 0 in the sum.
  const counts = new Map(nodes.map((node) => [node.id, counts_by_label.get(node.label)]));
  // The walk leaves out its start, so the category itself is added here. A descendant reached by
  // two paths is in the set once and is counted once.
  return [id, ...descendants_of(edges, id)].reduce((total, member) => total + (counts.get(member) ?? 0), 0);
}

/**
 * Grouping the edges once spares the walk a pass over the whole list for each category. Swapping
 * the two keys turns the walk from children to parents.
 */
function neighbours(edges: readonly CategoryEdge[], from: keyof CategoryEdge, to: keyof CategoryEdge) {
  const index = new Map<string, string[]>();
  for (const edge of edges) {
    const list = index.get(edge[from]);
    if (list) list.push(edge[to]);
    else index.set(edge[from], [edge[to]]);
  }
  return index;
}

/** Breadth first, without the start itself. */
function walk(index: ReadonlyMap<string, readonly string[]>, start: string): Set<string> {
  const reached = new Set<string>();
  let frontier = [start];
  // Each round covers one level: on a chain 0, 1, 2 and so on, the first reaches 1, and 1024
  // rounds reach 1024 categories.
  for (let depth = 0; depth < CATEGORY_TRAVERSAL_LIMITS.maxDepth && frontier.length > 0; depth += 1) {
    const next: string[] = [];
    for (const id of frontier.flatMap((member) => index.get(member) ?? [])) {
      // Skipping what is already known, the start included, is what ends a cycle.
      if (id === start || reached.has(id)) continue;
      reached.add(id);
      if (reached.size === CATEGORY_TRAVERSAL_LIMITS.maxNodes) return reached;
      next.push(id);
    }
    frontier = next;
  }
  return reached;
}
