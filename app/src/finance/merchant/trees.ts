// Trades and regions as the pickers want them, and what a code in them is called.
import type { Region, Trade } from '@velmora/contract/finance/merchant-account'
import type { TreeNode } from '@/components/forms/TreePopup.vue'

type Source = { children?: Source[] } & Partial<Omit<Trade, 'children'> & Omit<Region, 'children'>>

/** What has nothing within ends the columns. */
function treeOf(nodes: Source[], code: 'mcc_id' | 'yl_code', name: 'mcc_name' | 'yl_name'): TreeNode[] {
  return nodes.map(node => ({
    text: node[name]!,
    value: node[code]!,
    ...(node.children?.length ? { children: treeOf(node.children, code, name) } : {}),
  }))
}
export const tradeTree = (trades: Trade[]) => treeOf(trades, 'mcc_id', 'mcc_name')
export const regionTree = (regions: Region[]) => treeOf(regions, 'yl_code', 'yl_name')

/** The nodes that lead to a code, from the top down; none where it is unknown. */
export function pathTo(tree: TreeNode[], code: string): TreeNode[] {
  for (const node of tree) {
    if (node.value === code) return [node]
    const path = pathTo(node.children ?? [], code)
    if (path.length) return [node, ...path]
  }
  return []
}

export const findNamesByCode = (trades: TreeNode[], code: string) =>
  pathTo(trades, code)
    .map(({ text }) => text)
    .join(' / ')

/** A city that is a province is named once. */
export const placeName = (regions: TreeNode[], code = '') => [...new Set(pathTo(regions, code).map(({ text }) => text))].join('')

/** Trades of the second level whose name holds the text. */
export function searchMCC(trades: TreeNode[], text: string): TreeNode[] {
  const wanted = text.trim().toLowerCase()
  return wanted ? trades.flatMap(({ children = [] }) => children.filter(trade => trade.text.toLowerCase().includes(wanted))) : []
}
