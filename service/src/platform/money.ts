export * from '@velmora/contract/money'
