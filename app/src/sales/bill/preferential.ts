import { ref } from 'vue'
import { may } from '@/platform/permission'

/** Whether the user may enter a discount. */
export const preferentialCheckMixin = () => ({ checkadd: ref(may('preferential')) })

/** Whether the sale price is locked for the user. */
export const preferentialPaidMixin = () => ({ paid: ref(!may('preferential')) })
