import type { Call, JsonText } from '../wire'

export interface FeedbackCalls {
  '/suggestion/post': Call<{ content: string; img: JsonText<string> }>
}
