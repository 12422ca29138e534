/** What is said before a field that a store added is taken away. */
export const removalWarning = '如删除该字段，则所有会员历史保存的该字段内容都将被删除且无法找回，是否确定删除？'
